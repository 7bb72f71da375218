import { BareScreen } from "@/components/base/BareScreen";

export default function TextRulesScreen() {
  return <BareScreen title="Text rules management" />;
}
