import { BareScreen } from "@/components/base/BareScreen";

export default function AccountScreen() {
  return <BareScreen title="Account" />;
}
