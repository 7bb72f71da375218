import { BareScreen } from "@/components/base/BareScreen";

export default function VerifyEmailScreen() {
  return <BareScreen title="Verify email" />;
}
