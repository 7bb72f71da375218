import { BareScreen } from "@/components/BareScreen";

export default function LoginScreen() {
  return <BareScreen title="Login options" />;
}
