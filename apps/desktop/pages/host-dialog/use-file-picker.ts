/*
 * Holds the state of the file picker and turns the user's actions into requests to the host.
 * Listings arrive through `enter`, and failures of any request made through `attempt` end up in
 * `error`. Typing clears the selection, and selecting clears the text except in save mode, where a
 * picked file lends its name. `submit` weighs both to open a folder, look up a typed path or
 * answer the host.
 */
import type { FileFilter, FilePickerContent, FolderListing } from '@ostral/contract/host-dialog';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { useCallback, useEffect, useState } from 'react';
import { answer, callHost } from './call-host';

/**
 * No filter lets every name pass. The dot is part of the match and case is ignored, so `jpg`
 * accepts Photo.JPG but not a file named just jpg.
 */
function passes(filter: FileFilter | undefined, name: string): boolean {
  const matches = (extension: string) =>
    extension === '*' || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`);
  return filter?.extensions.some(matches) ?? true;
}

export function useFilePicker({ mode, folder: firstFolder, name: proposedName, filters }: FilePickerContent) {
  const [listing, setListing] = useState<FolderListing>();
  const [selected, setSelected] = useState<string[]>([]);
  const [typed, setTyped] = useState(proposedName);
  const [filterIndex, setFilterIndex] = useState(0);
  const [showHidden, setShowHidden] = useState(false);
  const [replacing, setReplacing] = useState<string>();
  const [error, setError] = useState<string>();
  const folder = listing?.folder ?? firstFolder;

  // Returns nothing instead of the promise, which lets `open` be the body of an effect: React
  // would take a returned value for a cleanup function.
  const attempt = useCallback((step: () => Promise<void>) => {
    setError(undefined);
    step().catch((failure) => setError(toErrorMessage(failure)));
  }, []);

  // Takes a request already under way and touches the listing only once it succeeds, so a refused
  // folder leaves the current one on screen.
  const enter = useCallback(
    (next: Promise<FolderListing>) =>
      attempt(async () => {
        setListing(await next);
        setSelected([]);
        setReplacing(undefined);
      }),
    [attempt],
  );

  const open = useCallback((path: string) => enter(callHost('list', { folder: path })), [enter]);
  // `open` keeps its identity between renders, so this runs on mount and again only if the first
  // folder changes.
  useEffect(() => open(firstFolder), [open, firstFolder]);

  // Folders skip the filter so that the user can still walk through them. In folder mode files are
  // left out altogether.
  const entries = (listing?.entries ?? []).filter(
    (entry) =>
      (showHidden || !entry.name.startsWith('.')) &&
      (entry.isFolder || (mode !== 'folder' && passes(filters[filterIndex], entry.name))),
  );

  function type(text: string): void {
    setTyped(text);
    setSelected([]);
    setReplacing(undefined);
  }

  // `type` empties the selection, so the new one must be set after it. In save mode picking a
  // folder keeps the typed name, ready for use once inside.
  function select(paths: string[]): void {
    const file = entries.find((entry) => entry.path === paths[0] && !entry.isFolder);
    type(mode === 'save' ? (file?.name ?? typed) : '');
    setSelected(paths);
  }

  // The host resolves the text against the current folder and says what is there. Saving over an
  // existing file takes two submits: the first stores its path in `replacing`, the second finds
  // the same path and answers. Typing, selecting or changing folder in between resets that. Errors
  // thrown here are shown by `attempt`.
  async function submitTyped(): Promise<void> {
    const { path, is } = await callHost('locate', { folder, name: typed });
    if (is === 'folder' && mode !== 'folder') {
      setTyped(proposedName);
      return open(path);
    }
    if (mode === 'save') return is === 'file' && replacing !== path ? setReplacing(path) : answer([path]);
    if (is === (mode === 'folder' ? 'folder' : 'file')) return answer([path]);
    throw new Error(`There is no ${mode === 'folder' ? 'folder' : 'file'} at ${path}`);
  }

  /** Double click or Enter on the list: a folder is entered, anything else is chosen. */
  function activate(): void {
    const entry = entries.find((each) => each.path === selected[0]);
    if (entry?.isFolder && selected.length === 1) open(entry.path);
    else submit();
  }

  // Only rows still visible count, so a file hidden by a later filter change is not answered. A
  // selected folder is entered before typed text is considered, and with a folder and two files
  // selected just the files are answered. Folder mode without text answers the selected folder, or
  // else the current one.
  function submit(): void {
    const chosen = entries.filter((entry) => selected.includes(entry.path));
    const files = chosen.filter((entry) => !entry.isFolder).map((entry) => entry.path);
    if (mode === 'folder' && !typed) answer([chosen[0]?.path ?? folder]);
    else if (chosen[0] && files.length === 0) open(chosen[0].path);
    else if (typed) attempt(submitTyped);
    else if (files.length > 0) answer(files);
  }

  function createFolder(): void {
    // The name proposed for the file would become the folder's.
    if (!typed || typed === proposedName) {
      setError('Type a name for the new folder first.');
      return;
    }
    // The reply is the listing shown next, so its folder becomes the current one.
    enter(callHost('createFolder', { folder, name: typed }));
    setTyped(proposedName);
  }

  return {
    ...{ listing, entries, selected, typed, filterIndex, showHidden, replacing, error },
    ...{ open, select, type, setFilterIndex, setShowHidden, activate, submit, createFolder },
  };
}
