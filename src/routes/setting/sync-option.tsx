import { BareScreen } from "@/components/BareScreen";

export default function SyncOptionScreen() {
  return <BareScreen title="Sync options" />;
}
