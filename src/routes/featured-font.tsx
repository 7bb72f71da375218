export { FeaturedFontScreen as default } from "@/components/customise/fonts/FeaturedFontScreen";
