import { pick } from '@ostral/core/records/pick';
import { useEffect, useMemo, useState } from 'react';
import { useLatest } from '../ui/use-latest';
import { bindDictationShortcut } from './dictation-keyboard';
import { type DictationOptions, DictationPane } from './dictation-pane';
import { bindHandset } from './handset/bind-handset';

/** Its phase and levels live in `store`, so that only the button and the meter redraw with them. */
export type Dictation = Pick<DictationPane, 'store' | 'toggle' | 'cancel' | 'sendWhenSaid' | 'callOffSend'> &
  Pick<DictationOptions, 'isEnabled' | 'shortcut'>;

/** Dictation by button, shortcut and handset. What was said before it is disabled or unmounted still arrives. */
export function useDictation(options: DictationOptions): Dictation {
  const { isEnabled, shortcut } = options;
  const latest = useLatest(options);
  const [pane] = useState(() => new DictationPane(() => latest.current));

  useEffect(() => {
    if (!isEnabled) return;
    const unbindShortcut = bindDictationShortcut(pane);
    const unbindHandset = bindHandset(pane);
    return () => {
      unbindShortcut();
      unbindHandset();
      pane.leave();
    };
  }, [pane, isEnabled]);

  return useMemo(
    () => ({
      ...pick(pane, ['store', 'toggle', 'cancel', 'sendWhenSaid', 'callOffSend']),
      isEnabled,
      shortcut,
    }),
    [pane, isEnabled, shortcut],
  );
}
