export { VerifyEmailScreen as default } from "@/components/account/VerifyEmailScreen";
