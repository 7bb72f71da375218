/**
 * Gives the inlined build's path the `InitSqlJsStatic` type from sql.js.
 */
declare module "sql.js/dist/sql-wasm-inline.js" {
  const initSqlJs: import("sql.js").InitSqlJsStatic;
  export default initSqlJs;
}
