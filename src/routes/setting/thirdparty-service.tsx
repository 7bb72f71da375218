import { BareScreen } from "@/components/base/BareScreen";

export default function ThirdpartyServiceScreen() {
  return <BareScreen title="Thirdparty service" />;
}
