// The header of a search screen: a back button, the title, an "Exit" button, and the search field below.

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
