import { BareScreen } from "@/components/BareScreen";

export default function OPDSListScreen() {
  return <BareScreen title="My OPDS Catalogs" />;
}
