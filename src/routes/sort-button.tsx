import { BareScreen } from "@/components/BareScreen";

export default function SortButtonScreen() {
  return <BareScreen title="Floating button layout" />;
}
