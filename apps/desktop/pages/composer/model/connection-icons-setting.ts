/*
 * Holds whether connection icons are shown, true by default; the setter updates both the stored
 * value and the store that components subscribe to.
 */
import { create } from 'zustand';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';

export const useShowsConnectionIcons = create<boolean>(() =>
  readStoredValue<boolean>(storageKeys.showConnectionIcons, true),
);

export function setShowsConnectionIcons(isShown: boolean): void {
  writeStoredValue(storageKeys.showConnectionIcons, isShown);
  useShowsConnectionIcons.setState(isShown);
}
