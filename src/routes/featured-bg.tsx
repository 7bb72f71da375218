export { FeaturedBGScreen as default } from "@/components/customise/backgrounds/FeaturedBGScreen";
