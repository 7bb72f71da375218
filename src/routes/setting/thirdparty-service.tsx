import { BareScreen } from "@/components/BareScreen";

export default function ThirdpartyServiceScreen() {
  return <BareScreen title="Thirdparty service" />;
}
