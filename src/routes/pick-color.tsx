import { BareScreen } from "@/components/BareScreen";

export default function PickColorScreen() {
  return <BareScreen title="Pick color" />;
}
