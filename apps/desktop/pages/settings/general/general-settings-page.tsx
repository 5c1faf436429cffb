/*
 * Composes the General page from sections that look after their own data, so the page passes them
 * no state. The AI connections and chat defaults are wrapped in AiSettings because that wrapper is
 * the scroll target for links to the connections section. A section added above it moves that
 * target down, and the wrapper's short delay before scrolling has to cover the time the new
 * section needs to reach its size.
 */
import { useAuthState } from '../../stores/app/account-actions';
import { appActions } from '../../stores/app/app-actions';
import { Button } from '../../ui/button';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { ConfigToggle } from '../config-toggle';
import { AiConnectionsSection } from '../connections/ai-connections-section';
import { GlobalChatDefaultsSection } from '../connections/global-chat-defaults-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { AiSettings } from './ai-settings';
import { BetaSettings } from './beta-settings';
import { BrowserProfilesSection } from './browser-profiles-section';
import { ReleaseNotesRow } from './release-notes-row';
import { UpdateRow } from './update-row';

/**
 * Sign-out is wrapped in an arrow function that discards its result, whereas onReset is handed to
 * the button as it is and therefore receives the click event as its argument.
 */
export function GeneralSettingsPage() {
  // Without an address the account row gets this falsy value as its description, instead of a
  // "Signed in as" text that names nobody.
  const { userEmail } = useAuthState();
  return (
    <SettingsPageFrame title="General">
      <SettingsSection title="While the agent works">
        <SettingsCard>
          <ConfigToggle
            setting="notificationsEnabled"
            label="Desktop notifications"
            description="Be told when a session finishes or needs you while you are elsewhere."
          />
          <ConfigToggle
            setting="keepAwakeWhileRunning"
            label="Keep the computer awake"
            description="Prevent sleep for as long as a session is running."
          />
        </SettingsCard>
      </SettingsSection>
      <AiSettings>
        <AiConnectionsSection />
        <GlobalChatDefaultsSection />
      </AiSettings>
      <BrowserProfilesSection />
      <BetaSettings />
      <SettingsSection title="About">
        <SettingsCard>
          <UpdateRow />
          <ReleaseNotesRow />
          <SettingsRow label="Account" description={userEmail && `Signed in as ${userEmail}`}>
            <Button variant="outline" size="sm" onClick={() => void appActions.onSignOut()}>
              Sign out
            </Button>
          </SettingsRow>
          <SettingsRow label="Reset" description="Delete your data and start afresh.">
            <Button
              variant="outline"
              size="sm"
              className="text-destructive-text"
              onClick={appActions.onReset}
            >
              Reset App…
            </Button>
          </SettingsRow>
        </SettingsCard>
      </SettingsSection>
    </SettingsPageFrame>
  );
}
