import type { ClipboardEvent } from 'react';
import { getClipboardFiles } from '../../keyboard/forward-pasted-files';
import { markStruckWords } from '../../keyboard/struck-words';
import { isUnnamed } from '../attachments/pasted-names';

const MAX_INLINE_LINES = 100;
/** A longer text, such as data without line breaks, would hold up every key and might not fit into the agent's context. */
const MAX_INLINE_LENGTH = 100_000;

export interface PasteOutlets {
  onFilesPaste?: (files: File[]) => void;
  onLongTextPaste?: (text: string) => void;
  onHtmlPaste?: (html: string) => void;
}

/** A spreadsheet adds a picture of the cells that were copied. The text of a picture or a file is its address, name or path. */
function isPictureOfText(files: File[], text: string): boolean {
  const isOfFile = ({ name }: File) => !isUnnamed({ name }) || (name !== '' && text.trim().endsWith(name));
  return !files.some(isOfFile) && !/^\s*([a-z]+:\S+)?\s*$/i.test(text);
}

/** What is pasted as files rather than as text. */
export function getPastedFiles(clipboard: DataTransfer): File[] {
  const files = getClipboardFiles(clipboard);
  return isPictureOfText(files, clipboard.getData('text/plain')) ? [] : files;
}

/** What to do in place of the platform's own paste, if anything. */
function classifyPaste(
  clipboard: DataTransfer,
  { onFilesPaste, onLongTextPaste, onHtmlPaste }: PasteOutlets,
) {
  const files = getPastedFiles(clipboard);
  const html = clipboard.getData('text/html');
  const text = markStruckWords(clipboard.getData('text/plain'), html);
  if (files.length > 0 && onFilesPaste) return () => onFilesPaste(files);
  const isLong = text.length > MAX_INLINE_LENGTH || text.split('\n').length > MAX_INLINE_LINES;
  if (isLong && onLongTextPaste) return () => onLongTextPaste(text);
  // Only the editing command puts the text on the undo stack.
  if (text) return () => document.execCommand('insertText', false, text.replace(/\r\n?/g, '\n'));
  return html && onHtmlPaste ? () => onHtmlPaste(html) : undefined;
}

export function createPasteHandler(outlets: PasteOutlets) {
  return (event: ClipboardEvent): void => {
    const paste = classifyPaste(event.clipboardData, outlets);
    if (!paste) return;
    event.preventDefault();
    paste();
  };
}
