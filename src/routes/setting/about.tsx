import { BareScreen } from "@/components/BareScreen";

export default function AboutScreen() {
  return <BareScreen title="About us" />;
}
