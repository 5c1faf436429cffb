/*
 * Assembles the preferences page from its sections. The outgoing-message toggle and the personal
 * details share the form from usePreferencesForm; the other sections take no props and look after
 * their own settings.
 */
import { SettingsToggle } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { InterfaceSection, ThemeSection } from './appearance-sections';
import { InputSections } from './input-sections';
import { PersonalInfoSections } from './personal-info-sections';
import { ShortcutReferenceSections } from './shortcut-reference';
import { usePreferencesForm } from './use-preferences-form';

export function PreferencesPage() {
  const { form, change, refresh } = usePreferencesForm();
  // The sections wait for the form, so nobody can edit a field before the stored values are in.
  if (!form) return <SettingsPageFrame title="Preferences" loading />;
  // An unset sentViaOstralEnabled counts as on; it takes an explicit false to turn the toggle off.
  // Focus landing inside the personal sections triggers a refresh, and the contents class keeps
  // their wrapper from adding a layout box.
  return (
    <SettingsPageFrame title="Preferences">
      <ThemeSection />
      <InterfaceSection />
      <SettingsSection
        title="Communications"
        description="Controls branding on outgoing messages drafted by Ostral."
      >
        <SettingsCard>
          <SettingsToggle
            label="Sent via Ostral"
            description="Append 'Sent via Ostral' to emails and long Slack messages."
            checked={form.sentViaOstralEnabled !== false}
            onCheckedChange={(sentViaOstralEnabled) => change({ sentViaOstralEnabled })}
          />
        </SettingsCard>
      </SettingsSection>
      <InputSections />
      <ShortcutReferenceSections />
      {/* The agent or another window may have changed them since. */}
      <div className="contents" onFocusCapture={() => void refresh()}>
        <PersonalInfoSections form={form} onChange={change} />
      </div>
    </SettingsPageFrame>
  );
}
