import { BareScreen } from "@/components/BareScreen";

export default function FontListScreen() {
  return <BareScreen title="Font management" />;
}
