import { BareScreen } from "@/components/BareScreen";

export default function FeaturedBGScreen() {
  return <BareScreen title="Featured backgrounds" />;
}
