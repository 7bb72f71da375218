// The values of a form in a sheet. A sheet receives its content only after the component around it has rendered, so
// the value of a text field may not come from there: it would arrive late, and undo what was typed in between.
// Instead, each field reads and writes the form itself.

import { type ComponentProps, useState } from "react";
import { createStore, type StoreApi, useStore } from "zustand";
import { SheetTextField } from "./SheetTextField";

export function useForm<Values>(start: () => Values): StoreApi<Values> {
  const [form] = useState(() => createStore(start));
  return form;
}

interface FormTextFieldProps<Name extends string>
  extends Omit<ComponentProps<typeof SheetTextField>, "value" | "defaultValue" | "onChangeText"> {
  form: StoreApi<Record<Name, string>>;
  name: Name;
}

export function FormTextField<Name extends string>({ form, name, ...field }: FormTextFieldProps<Name>) {
  const value = useStore(form, (values) => values[name]);
  return (
    <SheetTextField
      {...field}
      value={value}
      onChangeText={(text) => form.setState((values) => ({ ...values, [name]: text }))}
    />
  );
}
