/*
 * Renders the personal details as inputs driven by a form object that the parent owns. Edits
 * travel up as partial changes, one field at a time, and come back down through the form prop. The
 * persona select is the exception: it takes no props and looks after its own data.
 */
import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { SettingsInput, SettingsTextarea } from '../../ui/settings/settings-fields';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { PersonaSelect } from './persona-select';

interface PersonalInfoSectionsProps {
  form: UserPreferences;
  /**
   * Receives just the edited field, not the whole form, so the parent has to merge it.
   */
  onChange: (changes: UserPreferences) => void;
}

export function PersonalInfoSections({ form, onChange }: PersonalInfoSectionsProps) {
  // Spread into an input, this binds it to one top-level field. An unset field is passed as '', so
  // the value is a string from the first render on, and clearing a field reports '' rather than
  // undefined.
  const field = (name: 'name' | 'timezone' | 'language' | 'notes') => ({
    inCard: true,
    value: form[name] ?? '',
    onChange: (text: string) => onChange({ [name]: text }),
  });
  // Location is nested one level deeper: typing Oslo as the city ends up reporting { location: {
  // city: 'Oslo' } } without the country. Replacing the location whole with that would lose a
  // stored country, so the merge must reach inside it.
  const place = (part: 'city' | 'country') => ({
    inCard: true,
    value: form.location?.[part] ?? '',
    onChange: (text: string) => onChange({ location: { [part]: text } }),
  });
  return (
    <>
      <SettingsSection title="Basic Info" description="Help Ostral personalize responses to you.">
        <SettingsCard>
          <PersonaSelect />
          <SettingsInput
            {...field('name')}
            label="Name"
            description="How Ostral should address you."
            placeholder="Your name"
          />
          <SettingsInput
            {...field('timezone')}
            label="Timezone"
            description="Used for relative dates like 'tomorrow' or 'next week'."
            placeholder="e.g., America/New_York"
          />
          <SettingsInput
            {...field('language')}
            label="Language"
            description="Preferred language for Ostral's responses."
            placeholder="e.g., English"
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title="Location"
        description="Enables location-aware responses like weather, local time, and regional context."
      >
        <SettingsCard>
          <SettingsInput
            {...place('city')}
            label="City"
            description="Your city for local information and context."
            placeholder="e.g., New York"
          />
          <SettingsInput
            {...place('country')}
            label="Country"
            description="Your country for regional formatting and context."
            placeholder="e.g., USA"
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title="Notes"
        description="Free-form context that helps Ostral understand your preferences."
      >
        <SettingsCard>
          <SettingsTextarea
            {...field('notes')}
            rows={5}
            aria-label="Notes"
            placeholder="Any additional context you'd like Ostral to know..."
          />
        </SettingsCard>
      </SettingsSection>
    </>
  );
}
