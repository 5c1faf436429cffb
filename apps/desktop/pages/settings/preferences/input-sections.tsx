/*
 * Renders the typing, sending and dictation sections of the preferences page. The typing toggles
 * name a config key and leave reading and writing to ConfigToggle, whereas the send key is read
 * here and saved through updateSetting. The dictation section depends on whether transcription is
 * offered.
 */
import { isMac } from '../../platform/is-mac';
import { useConfig, useIsOffered } from '../../stores/data/data-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { ConfigToggle } from '../config-toggle';
import { updateSetting } from '../update-setting';
import { DictationShortcutRow } from './dictation-shortcut-row';

export function InputSections() {
  // 'enter' stands in while the config is loading or has no value. The stored values don't vary
  // with the platform: 'cmd-enter' is saved on a Mac and elsewhere alike, and just its label
  // switches between ⌘ Enter and Ctrl+Enter.
  const sendMessageKey = useConfig().data?.sendMessageKey ?? 'enter';
  // When this turns false the whole section goes, and unmounting its row also ends a recording in
  // progress through that row's effect cleanup.
  const offersDictation = useIsOffered('transcription');
  return (
    <>
      <SettingsSection title="Typing" description="Control how text is entered in the chat input.">
        <SettingsCard>
          <ConfigToggle
            setting="autoCapitalisation"
            label="Auto capitalisation"
            description="Automatically capitalise the first letter when typing a message."
          />
          <ConfigToggle
            setting="spellCheck"
            label="Spell check"
            description="Underline misspelled words while typing."
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection title="Sending" description="Choose how to send messages.">
        <SettingsCard>
          <SettingsSelect
            label="Send message with"
            description="Keyboard shortcut for sending messages"
            value={sendMessageKey}
            options={[
              { value: 'enter', label: 'Enter', description: 'Use Shift+Enter for new lines' },
              {
                value: 'cmd-enter',
                label: isMac() ? '⌘ Enter' : 'Ctrl+Enter',
                description: 'Use Enter for new lines',
              },
            ]}
            onValueChange={(value) => updateSetting({ key: 'sendMessageKey', value })}
          />
        </SettingsCard>
      </SettingsSection>
      {offersDictation && (
        <SettingsSection
          title="Dictation Shortcuts"
          description="Set shortcuts for speech-to-text dictation in chat input."
        >
          <SettingsCard>
            <DictationShortcutRow />
          </SettingsCard>
        </SettingsSection>
      )}
    </>
  );
}
