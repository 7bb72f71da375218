// The phones' cryptography library has the same API as Node's.
export * from "node:crypto";
