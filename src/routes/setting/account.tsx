import { BareScreen } from "@/components/BareScreen";

export default function AccountScreen() {
  return <BareScreen title="Account" />;
}
