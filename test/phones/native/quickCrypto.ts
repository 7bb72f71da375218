// The phone's cryptography library has Node's functions.
export * from "node:crypto";
