import type { Editor, JSONContent } from '@tiptap/core';

/**
 * The library escapes these wherever they stand, which would break addresses and litter files that people and
 * the agent read as text. Where they cannot be taken for markup, they pass it disguised as Unicode noncharacters.
 */
const ESCAPED = '_&<>~[]*';
const FIRST_STAND_IN = 0xfdd0;
const STAND_INS = /[\ufdd0-\ufdd7]/g;
const HARMLESS =
  /https?:\/\/\S+|(?<=[a-z\d])_(?=[a-z\d])|&(?!#?\w+;)|<(?![a-z/!?])|(?<=[^\n])>|~(?=\d)|(?<= )\*(?= )|(?<=.)\[[^\]]*\](?![(:[])/gi;

function disguise(text: string): string {
  return text.replace(/[_&<>~[\]*]/g, (character) =>
    String.fromCharCode(FIRST_STAND_IN + ESCAPED.indexOf(character)),
  );
}

function prepare(node: JSONContent): JSONContent {
  const { text, marks, content } = node;
  if (text === undefined) return { ...node, content: content?.map(prepare) };
  // An address that was written bare is saved bare.
  const kept = marks?.filter(
    ({ type, attrs }) => type !== 'link' || ![text, `mailto:${text}`, `http://${text}`].includes(attrs?.href),
  );
  return { ...node, marks: kept, text: text.replace(HARMLESS, disguise) };
}

export function exportMarkdown(editor: Editor): string {
  const markdown = editor.storage.markdown.manager.serialize(prepare(editor.getJSON()));
  return markdown.replace(STAND_INS, (standIn) => ESCAPED.charAt(standIn.charCodeAt(0) - FIRST_STAND_IN));
}
