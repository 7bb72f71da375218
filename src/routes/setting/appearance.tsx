import { BareScreen } from "@/components/BareScreen";

export default function AppearanceScreen() {
  return <BareScreen title="Appearance" />;
}
