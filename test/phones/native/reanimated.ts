// Extends Reanimated's own mock, in which animations finish immediately. Its shared values do not keep what is set and
// have no `modify`, which the app's sheets need.

import { jest } from "@jest/globals";
import { useRef } from "react";

const own: object = jest.requireActual("react-native-reanimated/src/mock");

class Shared<Value> {
  constructor(public value: Value) {}
  get = () => this.value;
  set = (next: Value | ((now: Value) => Value)) => {
    this.value = next instanceof Function ? next(this.value) : next;
  };
  modify = (change?: (now: Value) => Value) => {
    if (change) this.value = change(this.value);
  };
  addListener() {}
  removeListener() {}
}

class Derived<Value> {
  constructor(readonly get: () => Value) {}
  get value() {
    return this.get();
  }
}

module.exports = {
  ...own,
  useSharedValue<Value>(first: Value) {
    const kept = useRef<Shared<Value>>(null);
    kept.current ??= new Shared(first);
    return kept.current;
  },
  makeMutable: <Value>(first: Value) => new Shared(first),
  useReducedMotion: () => true,
  useFrameCallback: () => ({ setActive() {}, isActive: false, callbackId: 0 }),
  setNativeProps() {},
  useDerivedValue: <Value>(derive: () => Value) => new Derived(derive),
};
