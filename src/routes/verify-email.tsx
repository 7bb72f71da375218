import { BareScreen } from "@/components/BareScreen";

export default function VerifyEmailScreen() {
  return <BareScreen title="Verify email" />;
}
