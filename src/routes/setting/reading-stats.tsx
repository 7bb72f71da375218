/*
 * Shows ReadingStats, which gets no props, as the route's page.
 */
import { ReadingStats } from "@/components/settings/stats/ReadingStats";

export default function ReadingStatsScreen() {
  return <ReadingStats />;
}
