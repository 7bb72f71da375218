export { VoiceListScreen as default } from "@/speech/voices/VoiceListScreen";
