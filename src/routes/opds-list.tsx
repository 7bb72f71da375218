import { BareScreen } from "@/components/base/BareScreen";

export default function OPDSListScreen() {
  return <BareScreen title="My OPDS Catalogs" />;
}
