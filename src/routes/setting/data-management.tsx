/*
 * Passes the imported DataManagement component on, unchanged, as the route's default export.
 */
import { DataManagement } from "@/components/settings/data/DataManagement";

export default DataManagement;
