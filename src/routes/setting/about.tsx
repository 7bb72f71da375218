import { BareScreen } from "@/components/base/BareScreen";

export default function AboutScreen() {
  return <BareScreen title="About us" />;
}
