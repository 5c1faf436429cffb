import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import type { ClipboardEvent, DragEvent, SyntheticEvent } from 'react';
import { getPastedFiles } from '../../composer/rich-input/paste-handler';
import { appToast } from '../../ui/app-toast';

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

/** Only the button attaches files. One that is pasted or dropped on a card does not go along, and the user has to know. */
export function refuseFiles({ kind }: ActionCard) {
  function refuse(event: SyntheticEvent, files: File[]): void {
    event.preventDefault();
    // Neither the field nor the chat's own message takes them.
    event.stopPropagation();
    const description = manifestForKind(kind)?.attachments
      ? 'To send a file along, choose it with “Attach files”.'
      : 'Nothing can be attached to this draft.';
    const names = files.map(({ name }) => name).join(', ');
    appToast.error(`Not attached: ${names}`, { description });
  }
  return {
    onPasteCapture(event: ClipboardEvent) {
      const files = getPastedFiles(event.clipboardData);
      if (files.length > 0) refuse(event, files);
    },
    onDragOverCapture(event: DragEvent) {
      if (holdsFiles(event)) event.preventDefault();
    },
    onDropCapture(event: DragEvent) {
      if (holdsFiles(event)) refuse(event, [...event.dataTransfer.files]);
    },
  };
}
