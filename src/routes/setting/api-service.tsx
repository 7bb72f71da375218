import { BareScreen } from "@/components/BareScreen";

export default function APIServiceScreen() {
  return <BareScreen title="API service" />;
}
