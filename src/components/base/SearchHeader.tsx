// The top of a screen that searches: its title between two ways back, and the field.

import { useT } from "@/locales/i18n";
import { Button } from "./Button";
import { ScreenHeader, useGoBack } from "./ScreenHeader";
import { SearchField, type SearchFieldProps } from "./SearchField";

export function SearchHeader({ title, ...field }: SearchFieldProps & { title: string }) {
  const t = useT();
  return (
    <>
      <ScreenHeader title={title}>
        <Button label={t("Exit")} onPress={useGoBack()} />
      </ScreenHeader>
      <SearchField {...field} />
    </>
  );
}
