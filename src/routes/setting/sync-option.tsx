import { BareScreen } from "@/components/base/BareScreen";

export default function SyncOptionScreen() {
  return <BareScreen title="Sync options" />;
}
