import { BareScreen } from "@/components/base/BareScreen";

export default function WifiTransferScreen() {
  return <BareScreen title="WiFi transfer" />;
}
