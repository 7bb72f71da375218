import { BareScreen } from "@/components/base/BareScreen";

export default function APIServiceScreen() {
  return <BareScreen title="API service" />;
}
