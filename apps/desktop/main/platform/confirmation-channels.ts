/*
 * Asks the user to confirm a log-out or the deletion of conversations. Both handlers only put
 * together the texts and pass them to one shared function, which shows a warning box and turns the
 * chosen button into a boolean. Nothing is logged out or deleted here: the answer goes back to the
 * page that asked.
 */
import type { Host } from '@ostral/host/host';

export function registerConfirmationChannels({ channels, dialogs, windows }: Host): void {
  async function confirm(
    action: string,
    texts: { title: string; message: string; detail: string },
  ): Promise<boolean> {
    const parent = windows.getFocused() ?? windows.getAll()[0];
    // With no window to attach the box to, nobody is asked and the request counts as refused.
    if (!parent) return false;
    const chosen = await dialogs.showMessageBox({
      ...texts,
      type: 'warning',
      buttons: ['Cancel', action],
      defaultId: 0,
      cancelId: 0,
      parentId: parent.id,
    });
    // Cancel is button 0, the default and also the result of dismissing the box, so only a choice
    // of the action button, index 1, confirms.
    return chosen === 1;
  }

  channels.handle('SHOW_LOGOUT_CONFIRMATION', () =>
    confirm('Log Out', {
      title: 'Log Out',
      message: 'Are you sure you want to log out?',
      detail:
        'Agents that are at work stop. Your conversations stay on this computer. Sign in again to continue them.',
    }),
  );
  channels.handle('SHOW_DELETE_SESSION_CONFIRMATION', (_sender, ...names) => {
    const isOne = names.length === 1;
    const quoted = names.map((name) => `"${name}"`).join(', ');
    return confirm('Delete', {
      title: isOne ? 'Delete Conversation' : 'Delete Conversations',
      message: `Are you sure you want to delete${isOne ? '' : ` these ${names.length} conversations`}: ${quoted}?`,
      detail: 'Documents made there, unsent drafts and shared pages are deleted, too. This cannot be undone.',
    });
  });
}
