import type { DialogsFacet, MessageBoxOptions, OpenDialogOptions } from '@ostral/host/facets/dialogs';
import type { NotificationOptions, NotificationsFacet } from '@ostral/host/facets/notifications';
import type { ShellFacet } from '@ostral/host/facets/shell';

/** Paths for a file dialog, a button's label for a message box, or null to cancel either. */
export type DialogAnswer = string[] | string | null;

export type ShownDialog =
  | ({ kind: 'openFiles' | 'openFolder' | 'saveFile' } & OpenDialogOptions)
  | ({ kind: 'messageBox' } & MessageBoxOptions);

/** Stands in for the user and the operating system. A dialog for which no answer is queued is cancelled. */
export class ScriptedDesktop {
  readonly shownDialogs: ShownDialog[] = [];
  readonly shownNotifications: NotificationOptions[] = [];
  readonly openedUrls: string[] = [];
  readonly openedPaths: string[] = [];
  readonly revealedPaths: string[] = [];
  readonly #answers: DialogAnswer[] = [];

  answerNextDialog(answer: DialogAnswer): void {
    this.#answers.push(answer);
  }

  readonly dialogs: DialogsFacet = {
    openFiles: async (options) => this.#ask({ kind: 'openFiles', ...options }),
    openFolder: async (options) => this.#ask({ kind: 'openFolder', ...options })[0] ?? null,
    saveFile: async (options) => this.#ask({ kind: 'saveFile', ...options })[0] ?? null,
    showMessageBox: async (options) => {
      const [label] = this.#ask({ kind: 'messageBox', ...options });
      if (label === undefined) return options.cancelId ?? 0;
      if (!options.buttons.includes(label)) throw new Error(`The message box has no button "${label}"`);
      return options.buttons.indexOf(label);
    },
  };

  readonly shell: ShellFacet = {
    openExternal: async (url) => void this.openedUrls.push(url),
    openPath: async (path) => void this.openedPaths.push(path),
    showItemInFolder: async (path) => void this.revealedPaths.push(path),
  };

  readonly notifications: NotificationsFacet = {
    isSupported: () => true,
    show: (options) => void this.shownNotifications.push(options),
  };

  #ask(dialog: ShownDialog): string[] {
    this.shownDialogs.push(dialog);
    return [this.#answers.shift() ?? []].flat();
  }
}
