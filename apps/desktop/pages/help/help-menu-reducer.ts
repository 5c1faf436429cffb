/**
 * Keeps the state of the help menu: which dialog is open, what has been typed into it, and whether
 * the button wiggles. Dialog and wiggle are independent, so closing one leaves the other alone.
 * The reducer is pure; sending the report and counting errors are left to the component that
 * dispatches.
 */
export type DialogPurpose = 'bug-report' | 'live-chat';

interface HelpMenuState {
  dialogOpen: boolean;
  dialogPurpose: DialogPurpose;
  description: string;
  isWiggling: boolean;
  /** Grows with every new error, which restarts the animation. */
  wiggleKey: number;
}

type HelpMenuAction =
  | { type: 'dialog-opened'; purpose: DialogPurpose; description?: string }
  | { type: 'dialog-open-changed'; open: boolean }
  | { type: 'description-changed'; description: string }
  | { type: 'submit-succeeded' | 'error-count-increased' | 'wiggle-cleared' };

/**
 * Closing and submitting both spread this, so either one drops the draft and returns to the
 * default purpose. `as const` keeps 'bug-report' a literal instead of a wider string.
 */
const CLOSED = { dialogOpen: false, dialogPurpose: 'bug-report', description: '' } as const;

export const INITIAL_HELP_MENU_STATE: HelpMenuState = { ...CLOSED, isWiggling: false, wiggleKey: 0 };

export function helpMenuReducer(state: HelpMenuState, action: HelpMenuAction): HelpMenuState {
  switch (action.type) {
    case 'dialog-opened':
      return {
        ...state,
        dialogOpen: true,
        dialogPurpose: action.purpose,
        description: action.description ?? '',
      };
    case 'dialog-open-changed':
      return action.open ? { ...state, dialogOpen: true } : { ...state, ...CLOSED };
    case 'description-changed':
      return { ...state, description: action.description };
    case 'submit-succeeded':
      return { ...state, ...CLOSED };
    case 'error-count-increased':
      // An error during a wiggle finds `isWiggling` already true; only the new key makes the
      // animation start over.
      return { ...state, isWiggling: true, wiggleKey: state.wiggleKey + 1 };
    case 'wiggle-cleared':
      // Returning the same object lets React skip the update, which matters because this is
      // dispatched whenever the menu opens or closes.
      return state.isWiggling ? { ...state, isWiggling: false } : state;
  }
}
