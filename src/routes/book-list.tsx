import { BareScreen } from "@/components/BareScreen";

export default function BookListScreen() {
  return <BareScreen title="Search library" />;
}
