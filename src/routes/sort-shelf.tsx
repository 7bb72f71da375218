import { BareScreen } from "@/components/BareScreen";

export default function SortShelfScreen() {
  return <BareScreen title="Shelf sorting" />;
}
