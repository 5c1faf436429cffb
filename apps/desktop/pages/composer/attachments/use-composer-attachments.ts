/*
 * Takes in files that the user picks, drops or pastes and adds them to the composer's attachments.
 * Each road turns its input into ChosenFile entries, whose read is called later, and passes them
 * to attachEach. That one reads them in turn, hands on what succeeded and gathers the names of the
 * rest for one message per reason. The number of unread files lives in a store outside the
 * component, keyed by session, while the drag state is local. The hook returns the handlers for
 * the button, the drag area and the input.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { type DragEvent, useRef, useState } from 'react';
import { create } from 'zustand';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { platformServices } from '../../bridge-client/platform-services';
import { noteMissingFile } from '../../stores/session/missing-files';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { useStableCallback } from '../../ui/use-stable-callback';
import type { ComposerState } from '../state/use-composer-state';
import { namePastedFile, nextPastedName } from './pasted-names';
import { isTooLarge, keepContent, readFileAsAttachment } from './read-file-as-attachment';

/**
 * For each road the message and the error type that go to the error reporter. The user sees the
 * texts of the toasts instead.
 */
const READ_FAILURES = {
  pick: ['Failed to attach files', 'file_attach_failed'],
  drop: ['Failed to read dropped file', 'drop_file_read_failed'],
  paste: ['Failed to read pasted file', 'paste_file_read_failed'],
  windowPaste: ['Failed to process pasted file', 'paste_file_failed'],
} as const;

const PASTED_TEXT_FORMATS = {
  text: { extension: 'txt', mimeType: 'text/plain' },
  html: { extension: 'html', mimeType: 'text/html' },
};

/** A file to attach. It reads as undefined when it is too large, and as null when it fails. */
interface ChosenFile {
  /**
   * Used in messages and to note a missing file. The attachment may end up with another name, as
   * an unnamed pasted picture does.
   */
  name: string;
  read(): Promise<FileAttachment | null | undefined>;
}

function reportTooLarge(names: readonly string[]): void {
  if (names.length === 0) return;
  // One name gives "File too large" and "a.mov is too large to attach."; two give "2 files too
  // large" and "are".
  const [what, are] = names.length === 1 ? ['File', 'is'] : [`${names.length} files`, 'are'];
  const description = `${names.join(', ')} ${are} too large to attach.`;
  appToast.error(`${what} too large`, { description });
}

function reportUnreadable(names: readonly string[]): void {
  if (names.length === 0) return;
  const [what, which] = names.length === 1 ? ['file', 'this file'] : [`${names.length} files`, 'these files'];
  // A dropped folder is a file that cannot be read, too.
  const description = `${names.join(', ')}: Ostral could not read ${which}. To hand over a whole folder, choose it under “Work in Folder”.`;
  appToast.error(`Could not attach ${what}`, { description });
}

/**
 * How many files are still being read, by session. The count outlives the composer: the next one for that chat must not
 * send without them. A chat that is still opening has no id.
 */
const useLoadingFiles = create<Record<string, number>>(() => ({}));

export function useComposerAttachments(
  disabled: boolean,
  {
    attachmentsRef,
    commitAttachments,
    addAttachment,
  }: Pick<ComposerState, 'attachmentsRef' | 'commitAttachments' | 'addAttachment'>,
  focusInput: () => void,
  sessionId = '',
) {
  // A chat with an id also counts the files begun while it had none. Without an id both names read
  // the same entry, and adding them would count two files as four.
  const loadingCount = useLoadingFiles(
    ({ [sessionId]: own = 0, '': opening = 0 }) => own + (sessionId ? opening : 0),
  );
  const [isDraggingOver, setDraggingOver] = useState(false);
  // Crossing into a child fires an enter before the leave.
  const dragDepth = useRef(0);

  // Zustand merges the returned entry into the store, so the counts of other sessions stay. The
  // sessionId is that of the render in which the reading began, so each decrease lands on the
  // entry that was raised, even if the hook has since been given another id.
  const countLoading = (change: number) =>
    useLoadingFiles.setState((counts) => ({ [sessionId]: (counts[sessionId] ?? 0) + change }));

  function reportFailure(road: keyof typeof READ_FAILURES, error: unknown): void {
    const [message, errorType] = READ_FAILURES[road];
    rendererErrorReporter.reportError(message, error, { 'error.type': errorType });
  }

  /** One after another, which keeps their order. Nothing can be sent until the last one is there. */
  async function attachEach(files: readonly ChosenFile[], road: keyof typeof READ_FAILURES): Promise<void> {
    const tooLarge: string[] = [];
    const unreadable: string[] = [];
    // The whole number is added before the first read, so that sending is held back from the
    // start. With three files of which the second is too large, the count goes 3, 2, 1, 0, two are
    // attached and one is named in a toast.
    countLoading(files.length);
    for (const { name, read } of files) {
      // A failed read becomes null here, so it neither stops the files after it nor leaves the
      // count too high.
      const attachment = await read().catch((error) => {
        reportFailure(road, error);
        return null;
      });
      if (attachment) addAttachment(attachment);
      else noteMissingFile(sessionId, name);
      if (attachment === undefined) tooLarge.push(name);
      if (attachment === null) unreadable.push(name);
      // Lowered after the attachment was handed on. The other way round, the count could reach
      // zero while the last file was not yet among the attachments.
      countLoading(-1);
    }
    reportTooLarge(tooLarge);
    reportUnreadable(unreadable);
  }

  async function attachFiles(files: File[], road: 'drop' | 'paste' | 'windowPaste'): Promise<void> {
    if (disabled) return;
    focusInput();
    // Called from within read, so the names taken are looked up when a file's turn comes and not
    // when the paste began. That lets two unnamed pictures pasted together get different numbers.
    // A dropped file gets undefined, for which readFileAsAttachment uses the file's own name.
    const nameOf = (file: File) =>
      road === 'drop' ? undefined : namePastedFile(file, attachmentsRef.current);
    const chosen = files.map((file) => ({
      name: file.name,
      read: () => readFileAsAttachment(file, nameOf(file)),
    }));
    await attachEach(chosen, road);
  }

  function attachPastedText(kind: keyof typeof PASTED_TEXT_FORMATS, text: string): Promise<void> {
    const { extension, mimeType } = PASTED_TEXT_FORMATS[kind];
    const name = nextPastedName(kind, extension, attachmentsRef.current);
    // The size is in UTF-8 bytes, as for a file: "é" is one character but counts as 2.
    const size = new TextEncoder().encode(text).length;
    const read = () => keepContent({ type: 'text', path: name, name, mimeType, text, size });
    return attachEach([{ name, read }], 'paste');
  }

  async function handleAttachClick(): Promise<void> {
    const { openFileDialog, readFileAttachment } = platformServices.fileDialogs;
    // Remembered before the dialog opens, to tell afterwards whether the focus has moved.
    const { activeElement } = document;
    try {
      const picked = await openFileDialog();
      // A dialog of the system lets the user go on elsewhere.
      if (picked.length > 0 && document.activeElement === activeElement) focusInput();
      const chosen = picked.map(({ handle, filename: name, sizeBytes }) => ({
        name,
        // The size from the dialog is checked first, so a file that is too large is never read;
        // undefined puts it among those reported as such. Being async, the function turns a thrown
        // error into a rejection that attachEach can catch.
        read: async () => (isTooLarge(name, sizeBytes) ? undefined : readFileAttachment(handle)),
      }));
      await attachEach(chosen, 'pick');
    } catch (error) {
      // Failed reads of single files are already settled in attachEach. A dialog that rejects ends
      // up here.
      reportFailure('pick', error);
      const description = getUserErrorMessage(error) || 'The selected file could not be read.';
      appToast.error('Could not attach file', { description });
    }
  }

  /** Dragged text is left to the input. */
  const onFileDrag =
    (depthAfter: (depth: number) => number, onFiles?: (files: File[]) => void) => (event: DragEvent) => {
      // The types are checked because the browser withholds the files themselves until the drop.
      // For files, the default has to be prevented on dragover as well, or no drop event would
      // come.
      if (!event.dataTransfer.types.includes('Files')) return;
      event.preventDefault();
      event.stopPropagation();
      // Entering the area gives 1, entering a child 2, and the leave that follows 1 again, so the
      // area stays marked. A drop sets 0, as no leave comes after it. The lower bound keeps a
      // stray leave from making the next enter count as 0.
      dragDepth.current = Math.max(0, depthAfter(dragDepth.current));
      setDraggingOver(dragDepth.current > 0);
      // Passed for the drop alone. The list is copied while the event is handled, as the browser
      // gives out its files no longer after that.
      onFiles?.([...event.dataTransfer.files]);
    };

  return {
    loadingCount,
    isDraggingOver,
    attachFiles,
    handleAttachClick: useStableCallback(handleAttachClick),
    // The updater works on the list as it is when the change is made, and toSpliced returns a new
    // array instead of changing that one.
    handleRemoveAttachment: (index: number) => commitAttachments((current) => current.toSpliced(index, 1)),
    dragHandlers: {
      onDragEnter: onFileDrag((depth) => depth + 1),
      onDragLeave: onFileDrag((depth) => depth - 1),
      onDragOver: onFileDrag((depth) => depth),
      onDrop: onFileDrag(
        () => 0,
        (files) => attachFiles(files, 'drop'),
      ),
    },
    pasteOutlets: {
      onFilesPaste: (files: File[]) => attachFiles(files, 'paste'),
      onLongTextPaste: (text: string) => attachPastedText('text', text),
      onHtmlPaste: (html: string) => attachPastedText('html', html),
    },
  };
}

export type ComposerAttachments = ReturnType<typeof useComposerAttachments>;
