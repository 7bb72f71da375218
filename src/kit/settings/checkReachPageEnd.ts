import type { Book } from "../records/records";
import { isLastOfPage } from "../text/sentences";
import { ConfigService } from "./configService";

/** Whether the sentence just spoken was the last one of the visible page. */
export function checkReachPageEnd(
  index: number,
  queue: readonly { text: string }[],
  pageSentences: readonly string[],
  book: Pick<Book, "key"> | null,
): boolean {
  const hasRoles = !!book && ConfigService.getAllListConfig("multiRoleVoiceBooks").includes(book.key);
  return isLastOfPage(index, queue, pageSentences, hasRoles);
}
