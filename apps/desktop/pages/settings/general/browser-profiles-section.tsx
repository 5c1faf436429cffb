/*
 * Lets the user pick one of the agent's browser profiles and open it. The list is fetched on mount
 * and again after each successful opening. The selected profile is not stored but worked out in
 * each render from the list and the chosen id, so it keeps up with a reloaded list.
 */
import type { ResultOf } from '@ostral/contract/operation';
import type { RpcMethods } from '@ostral/contract/rpc-methods';
import { useCallback, useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { SearchableSelect } from '../../ui/searchable-select';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';

type Profiles = ResultOf<RpcMethods['platform.listBrowserProfiles']>['profiles'];

export function BrowserProfilesSection() {
  // Null means that no reply has come yet, and an empty array that there is nothing to show. The
  // placeholder and the Open button tell the two apart.
  const [profiles, setProfiles] = useState<Profiles | null>(null);
  const [chosenId, setChosenId] = useState<string>();
  // The first profile stands in when nothing was chosen or the chosen one is gone: with a and b
  // listed and c chosen, a is selected.
  const selected = profiles?.find(({ id }) => id === chosenId) ?? profiles?.[0];

  const load = useCallback(() => {
    rpc('platform.listBrowserProfiles').then(
      (reply) => setProfiles(reply.profiles),
      () => {
        // A failed reload keeps the earlier list, while a failed first load turns null into an
        // empty list and so ends "Loading…".
        setProfiles((known) => known ?? []);
        appToast.error('Could not load browser profiles');
      },
    );
  }, []);
  // The stable identity of load keeps this to one run per mount. Its block body returns nothing,
  // as an effect may return only a cleanup function.
  useEffect(load, [load]);

  // Open stays enabled for an empty list, and that click is answered here with a message.
  const open = useAsyncAction(async () => {
    if (!selected) appToast.error('No browser profile available');
    else
      await rpc('platform.openBrowserProfile', { profileId: selected.id }).then(load, () =>
        appToast.error('Could not open browser'),
      );
  });

  return (
    <SettingsSection
      title="Browser"
      description="The agent browses with profiles of its own, which may begin with the sign-ins of your Chrome. Open one to sign in or out for it."
    >
      <SettingsCard>
        <SettingsRow label="Profile" description={selected?.detail}>
          <SearchableSelect
            value={selected?.id}
            options={
              profiles?.map(({ id, label, detail }) => ({ value: id, label, description: detail })) ?? []
            }
            placeholder={profiles ? 'No profiles' : 'Loading…'}
            disabled={!selected}
            onValueChange={setChosenId}
          />
          <Button
            variant="outline"
            size="sm"
            disabled={!profiles || open.pending}
            onClick={() => void open.trigger()}
          >
            {open.pending ? 'Opening…' : 'Open'}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
}
