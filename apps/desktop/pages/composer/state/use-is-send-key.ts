import type { KeyboardEvent } from 'react';
import { useConfig } from '../../stores/data/data-hooks';
import { resolveComposerKeyAction } from './composer-key-action';

/** Tells which key press sends what is written to an agent, for the smaller fields that do so. The settings decide. */
export function useIsSendKey(): (event: KeyboardEvent) => boolean {
  const sendMessageKey = useConfig().data?.sendMessageKey ?? 'enter';
  return ({ nativeEvent: { key, shiftKey, metaKey, ctrlKey, isComposing } }) =>
    resolveComposerKeyAction({ key, shiftKey, metaKey, ctrlKey, isComposing, sendMessageKey }).startsWith(
      'submit',
    );
}
