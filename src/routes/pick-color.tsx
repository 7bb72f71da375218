import { BareScreen } from "@/components/base/BareScreen";

export default function PickColorScreen() {
  return <BareScreen title="Pick color" />;
}
