/*
 * Renders the keyboard shortcut list of the settings: first the registered actions grouped by
 * category, then the fixed keys that no action stands for. Hotkeys are looked up on each render,
 * and the send key comes from the config, so the list follows the user's own settings. A flag in
 * the app store asks for the list to be scrolled into view, and the component clears it once that
 * is done.
 */
import { useEffect, useRef } from 'react';
import { useActionRegistry } from '../../keyboard/action-registry-provider';
import { hotkeyCaps } from '../../keyboard/hotkey';
import { actionsByCategory } from '../../keyboard/keyboard-actions';
import { useAppStore } from '../../stores/app/app-store';
import { useConfig } from '../../stores/data/data-hooks';
import { Kbd, KbdGroup } from '../../ui/kbd';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';

interface ShortcutSection {
  title: string;
  shortcuts: { keys: string[]; description: string }[];
}

/** The keys that lists and fields handle themselves. */
const fixedShortcutSections = (sendsWithEnter: boolean): ShortcutSection[] => [
  {
    title: 'List Navigation',
    shortcuts: [
      { keys: ['↑', '↓'], description: 'Navigate items in list' },
      { keys: ['Home'], description: 'Go to first item' },
      { keys: ['End'], description: 'Go to last item' },
    ],
  },
  {
    title: 'Session List',
    shortcuts: [
      { keys: ['Enter'], description: 'Focus chat input' },
      { keys: [...hotkeyCaps('mod'), 'Click'], description: 'Add/remove session from selection' },
      { keys: ['Right-click'], description: 'Open context menu' },
    ],
  },
  {
    title: 'Chat Input',
    shortcuts: [
      { keys: sendsWithEnter ? ['Enter'] : [...hotkeyCaps('mod'), 'Enter'], description: 'Send message' },
      { keys: sendsWithEnter ? ['Shift', 'Enter'] : ['Enter'], description: 'New line' },
      { keys: ['Esc'], description: 'Close dialog / blur input' },
    ],
  },
];

/**
 * Sets its own React key from the title, because it is passed straight to `map`. Titles must
 * therefore differ within each mapped list.
 */
function renderSection({ title, shortcuts }: ShortcutSection) {
  return (
    <SettingsSection key={title} title={title}>
      <SettingsCard>
        {shortcuts.map(({ keys, description }) => (
          <SettingsRow key={keys.join('+') + description} label={description} className="py-2.5">
            <KbdGroup>
              {keys.map((key) => (
                <Kbd key={key} className="border px-1.5 text-2xs">
                  {key}
                </Kbd>
              ))}
            </KbdGroup>
          </SettingsRow>
        ))}
      </SettingsCard>
    </SettingsSection>
  );
}

export function ShortcutReferenceSections() {
  const { getHotkey } = useActionRegistry();
  // Until the config has loaded, Enter counts as the send key, so the list reads Enter to send and
  // Shift+Enter for a new line.
  const sendMessageKey = useConfig().data?.sendMessageKey ?? 'enter';
  const actionSections = [...actionsByCategory].map(([title, actions]) => ({
    title,
    shortcuts: actions.flatMap(({ id, label }) => {
      // An action without a hotkey gives an empty array, which `flatMap` drops. A category where
      // that happens to each action ends up with no shortcuts, and the filter below leaves out its
      // heading.
      const hotkey = getHotkey(id);
      return hotkey ? [{ keys: hotkeyCaps(hotkey), description: label }] : [];
    }),
  }));

  const ref = useRef<HTMLDivElement>(null);
  const isWanted = useAppStore((state) => state.isShortcutReferenceWanted);
  // The flag is a one-time request. Clearing it keeps a later mount from scrolling again, and lets
  // the next request change it from false to true, which is what reruns this effect. The rerun
  // caused by the clearing itself returns at once.
  useEffect(() => {
    if (!isWanted) return;
    ref.current?.scrollIntoView();
    useAppStore.setState({ isShortcutReferenceWanted: false });
  }, [isWanted]);

  return (
    <div ref={ref} className="flex scroll-mt-6 flex-col gap-8">
      {actionSections.filter(({ shortcuts }) => shortcuts.length > 0).map(renderSection)}
      {fixedShortcutSections(sendMessageKey === 'enter').map(renderSection)}
    </div>
  );
}
