import { BareScreen } from "@/components/base/BareScreen";

export default function MenuLayoutScreen() {
  return <BareScreen title="Text menu layout" />;
}
