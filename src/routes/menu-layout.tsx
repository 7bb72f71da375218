import { BareScreen } from "@/components/BareScreen";

export default function MenuLayoutScreen() {
  return <BareScreen title="Text menu layout" />;
}
