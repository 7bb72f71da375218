import { BareScreen } from "@/components/BareScreen";

export default function GeneralScreen() {
  return <BareScreen title="General settings" />;
}
