import { BareScreen } from "@/components/BareScreen";

export default function TabLayoutScreen() {
  return <BareScreen title="Tab layout" />;
}
