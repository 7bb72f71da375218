import { ConfigService } from "./configService";
import type { Book } from "./records";
import { isLastOfPage } from "./sentences";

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
