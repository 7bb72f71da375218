import { BareScreen } from "@/components/BareScreen";

export default function WifiTransferScreen() {
  return <BareScreen title="WiFi transfer" />;
}
