/*
 * Lays out the referral page from the state that `useReferrals` holds. That state is loading,
 * failed or ready, and the page shows a spinner, an error card with a retry button, or the full
 * content to match. The invite list and the code arrive together, but the code can later be
 * replaced alone when the user changes it in the sharing block.
 */
import type { ReferralInvite } from '@ostral/contract/rpc/referrals';
import { Check, Clock } from 'lucide-react';
import { ColorPill } from '../../ui/color-pill';
import { ErrorState } from '../../ui/error-state';
import { SettingsCard } from '../../ui/settings/settings-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { ReferralIllustration } from './referral-illustration';
import { ReferralSharing } from './referral-sharing';
import { useReferrals } from './use-referrals';

/**
 * Only the status `redeemed` is shown as a paid plan; whatever else arrives appears as a free
 * trial.
 */
function ReferralInviteRow({ email, status }: ReferralInvite) {
  return (
    <li className="flex items-center justify-between gap-3 px-3 py-2.5">
      <span className="truncate">{email}</span>
      {status === 'redeemed' ? (
        <ColorPill color="success" icon={<Check />}>
          Paid plan
        </ColorPill>
      ) : (
        <ColorPill icon={<Clock />}>Free trial</ColorPill>
      )}
    </li>
  );
}

/**
 * The blocks below test `status` one by one, which also lets TypeScript narrow the union:
 * `message` can be read in the error block, `codeData` and `invites` in the ready one.
 */
export function ReferralsSettingsPage() {
  // `load` doubles as the retry action and goes back to the spinner first. `setCode` keeps the
  // invites on screen, so changing the code needs no reload.
  const { referrals, load, setCode } = useReferrals();
  // While loading, the frame shows its spinner in place of the children.
  return (
    <SettingsPageFrame title="Share Ostral" loading={referrals.status === 'loading'}>
      {referrals.status === 'error' && (
        <SettingsCard>
          <ErrorState
            className="pb-6"
            title="Referral details unavailable"
            description={referrals.message}
            retryLabel="Try again"
            onRetry={load}
          />
        </SettingsCard>
      )}
      {referrals.status === 'ready' && (
        <SettingsCard divided={false} className="flex flex-col gap-5 p-5">
          <ReferralIllustration />
          <div>
            <h2 className="font-semibold text-lg tracking-tight">
              Earn a free month of standard tier usage for every friend you refer
            </h2>
            <ol className="mt-2 list-decimal space-y-1 pl-4.5 text-muted-foreground">
              <li>Invite your friends and you both get free usage</li>
              <li>You both get one month of standard tier usage when they buy a paid plan</li>
              <li>Invite as many friends as you want, keep using Ostral for free</li>
            </ol>
          </div>
          <ReferralSharing codeData={referrals.codeData} onChanged={setCode} />
          <ul aria-label="Invites" className="divide-y rounded-lg border">
            {referrals.invites.map((invite) => (
              <ReferralInviteRow key={invite.email} {...invite} />
            ))}
            {referrals.invites.length === 0 && (
              <li className="p-6 text-center text-muted-foreground">
                No invites accepted yet. Share your link to get started.
              </li>
            )}
          </ul>
        </SettingsCard>
      )}
    </SettingsPageFrame>
  );
}
