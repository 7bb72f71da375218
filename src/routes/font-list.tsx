import { BareScreen } from "@/components/base/BareScreen";

export default function FontListScreen() {
  return <BareScreen title="Font management" />;
}
