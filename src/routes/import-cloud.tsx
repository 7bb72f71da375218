import { BareScreen } from "@/components/BareScreen";

export default function ImportCloudScreen() {
  return <BareScreen title="From cloud storage" />;
}
