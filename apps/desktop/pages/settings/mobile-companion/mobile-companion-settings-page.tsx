/*
 * Lays out the settings page for the phone companion as a warning box, a card of explanatory notes
 * and a card holding the pairing flow. The notes are rendered from a constant, while the pairing
 * status and its actions live inside PhonePairing, so this page keeps no state and passes nothing
 * down.
 */
import { TriangleAlert } from 'lucide-react';
import { InfoBox } from '../../ui/info-box';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { PhonePairing } from './phone-pairing';

/**
 * Groups appear in the order written here, because Object.entries follows insertion order for keys
 * that don't look like integers. A heading doubles as the React key of its group and a point as
 * the key of its list item, so the points within a group must differ from one another.
 */
const EXPLANATION = {
  Mobile: [
    "Text Ostral from your phone to start a mobile conversation. Mobile is a separate session from desktop; the two sessions do not see each other's live thread.",
    'Ostral carries a thin memory layer between mobile and desktop for useful notes and follow-ups. It is not a shared transcript, so ask Ostral to remember anything you want to continue later.',
  ],
  'Key notes': [
    'Supported Connected Apps on mobile: Gmail, Google Calendar, Google Drive, and Notion.',
    'Other connected apps are not fully supported on mobile yet.',
    'Warning: Mobile does not have send blocking. If you ask Ostral to send an email, it can send the full email directly through Gmail.',
  ],
};

/**
 * The centring and spacing classes for the pairing content sit on its card, since PhonePairing
 * returns no wrapper element of its own.
 */
export function MobileCompanionSettingsPage() {
  return (
    <SettingsPageFrame title="Mobile Companion" focusable>
      <InfoBox variant="warning" icon={<TriangleAlert />}>
        <p className="font-medium">Experimental feature: may be removed or changed at any time</p>
        <p>Mobile Companion is early and evolving. Behavior and availability can change between releases.</p>
      </InfoBox>
      <SettingsSection title="How mobile works">
        <SettingsCard>
          {Object.entries(EXPLANATION).map(([heading, points]) => (
            <div key={heading} className="px-4 py-3.5">
              <h4 className="font-medium">{heading}</h4>
              <ul className="mt-1 list-disc space-y-1 pl-4 text-muted-foreground">
                {points.map((point) => (
                  <li key={point}>{point}</li>
                ))}
              </ul>
            </div>
          ))}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title="Connect your phone"
        description="Scan the code with your phone's camera and press send. Ostral links the number you text from."
      >
        <SettingsCard className="flex min-h-40 flex-col items-center justify-center gap-4 p-6 text-center">
          <PhonePairing />
        </SettingsCard>
      </SettingsSection>
    </SettingsPageFrame>
  );
}
