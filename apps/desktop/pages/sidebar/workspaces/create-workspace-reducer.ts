/*
 * Holds the form state for creating a workspace as a pure reducer plus a function that builds its
 * first state. Typing a name or starting a submission clears the last error, while a failure
 * stores one and returns the status to idle so that the user can try again. The name and icon
 * survive both a failure and a finish.
 */
import { LABEL_ICON_NAMES } from '@ostral/core/labels/label-icons';

export const DEFAULT_WORKSPACE_ICON = 'folder';

interface CreateWorkspaceState {
  name: string;
  selectedIcon: string;
  pickerOpen: boolean;
  submitStatus: 'idle' | 'creating';
  error: string | null;
}

type CreateWorkspaceAction =
  | { type: 'name-changed'; name: string }
  | { type: 'icon-selected'; icon: string }
  | { type: 'create-failed'; error: string }
  | { type: 'picker-toggled' | 'picker-closed' | 'create-started' | 'create-finished' };

/** Starts on an icon that tells the new workspace from the others. */
export function initialCreateWorkspaceState(usedIcons: readonly string[]): CreateWorkspaceState {
  // Takes the first icon in list order that is not in use: with the first two taken, the third is
  // chosen. When none is free it falls back to the default icon, even if that one is in use.
  const selectedIcon = LABEL_ICON_NAMES.find((icon) => !usedIcons.includes(icon)) ?? DEFAULT_WORKSPACE_ICON;
  return { name: '', selectedIcon, pickerOpen: false, submitStatus: 'idle', error: null };
}

export function createWorkspaceReducer(
  state: CreateWorkspaceState,
  action: CreateWorkspaceAction,
): CreateWorkspaceState {
  switch (action.type) {
    case 'name-changed':
      return { ...state, name: action.name, error: null };
    case 'icon-selected':
      return { ...state, selectedIcon: action.icon, pickerOpen: false };
    case 'picker-toggled':
      return { ...state, pickerOpen: !state.pickerOpen };
    case 'picker-closed':
      // Closing a closed picker returns the same object, so React sees no change of state.
      return state.pickerOpen ? { ...state, pickerOpen: false } : state;
    case 'create-started':
      return { ...state, submitStatus: 'creating', error: null };
    case 'create-failed':
      return { ...state, submitStatus: 'idle', error: action.error };
    case 'create-finished':
      return { ...state, submitStatus: 'idle' };
  }
}
