import { BareScreen } from "@/components/base/BareScreen";

export default function ImportCloudScreen() {
  return <BareScreen title="From cloud storage" />;
}
