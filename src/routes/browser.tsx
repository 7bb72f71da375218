import { BareScreen } from "@/components/BareScreen";

export default function Browser() {
  return <BareScreen title="Open" />;
}
