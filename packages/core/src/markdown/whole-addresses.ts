/**
 * Quotation marks, brackets and stops that no address has, and what Japanese and Korean write right behind a word. For a
 * pattern with the flag "v".
 */
export const ADDRESS_END = String.raw`[[\p{Pi}\p{Pf}\p{Ps}\p{Pe}…、。，：；！？،؛؟۔।]--[\x00-\x7f]]|(?<=\w)[\p{sc=Hira}\p{sc=Hang}]`;
/** They end the sentence, or the mark of bold words. */
const LAST_SIGNS = String.raw`[.,;:!?'"\)*_~]`;
const ADDRESS = new RegExp(
  String.raw`(?<!\]\(|[<"'=\w\/])https?://(?:(?!${ADDRESS_END})[^\s<>])+(?<!${LAST_SIGNS})(?=${LAST_SIGNS}*(?:${ADDRESS_END}))`,
  'gv',
);

/** Markdown ends an address at the next blank only, so that „https://a.example/terms“ leads nowhere. */
export const withWholeAddresses = (text: string) => text.replace(ADDRESS, '<$&>');
