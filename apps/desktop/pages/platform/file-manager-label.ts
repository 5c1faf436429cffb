import { isMac } from './is-mac';

/** Names the action that shows a file in its folder. Only a Mac has a Finder. */
export function fileManagerLabel(macLabel: string): string {
  return isMac() ? macLabel : 'Show in folder';
}
