import { BareScreen } from "@/components/base/BareScreen";

export default function FeaturedBGScreen() {
  return <BareScreen title="Featured backgrounds" />;
}
