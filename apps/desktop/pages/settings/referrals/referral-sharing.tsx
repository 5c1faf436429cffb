/*
 * Shows the invite link and the referral code, each with its own copy button, and the menu for
 * changing the code. The code data belongs to the parent: a change made in the menu goes up
 * through `onChanged` and comes back as new props, which updates both the link field and the code
 * button.
 */
import type { ReferralCode } from '@ostral/contract/rpc/referrals';
import { Check, Copy } from 'lucide-react';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { TextInput } from '../../ui/text-input';
import { useCopy } from '../../ui/use-copy';
import { ReferralCodeOptions } from './referral-code-options';

export function ReferralSharing({
  codeData: { code, shareUrl },
  onChanged,
}: {
  codeData: ReferralCode;
  onChanged: (codeData: ReferralCode) => void;
}) {
  // Two instances, so that copying the link doesn't make the code button show its check mark, or
  // the other way round.
  const linkClipboard = useCopy();
  const codeClipboard = useCopy();
  // The code is shown and copied in upper case, while analytics gets it as it was received.
  const shownCode = code.toUpperCase();

  // The result of `copy` decides what follows: a successful copy is tracked, a failed one shows a
  // toast and is not counted.
  async function copyLink(): Promise<void> {
    if (await linkClipboard.copy(shareUrl))
      trackUiAnalyticsEvent({ type: 'referral_link_copied', properties: { referral_code: code } });
    else appToast.error('Failed to copy invite link');
  }

  // Unlike the link, copying the code sends no analytics event from here.
  async function copyCode(): Promise<void> {
    if (!(await codeClipboard.copy(shownCode))) appToast.error('Failed to copy referral code');
  }

  return (
    <div className="flex flex-col gap-2">
      <div className="relative">
        <TextInput
          readOnly
          aria-label="Share link"
          className="h-10 pr-32"
          value={shareUrl}
          onFocus={(event) => event.target.select()}
        />
        <Button
          size="xs"
          className="absolute top-1/2 right-1.5 -translate-y-1/2"
          onClick={() => void copyLink()}
        >
          {linkClipboard.copied ? 'Copied' : 'Copy invite link'}
        </Button>
      </div>
      <div className="flex h-10 items-center gap-1 rounded-lg bg-foreground/3 pr-1.5 pl-3">
        <span className="text-muted-foreground">AND share your code directly</span>
        <ReferralCodeOptions onChanged={onChanged} />
        <Button
          variant="outline"
          size="xs"
          title="Copy code"
          className="ml-auto font-mono tracking-wider"
          onClick={() => void copyCode()}
        >
          {shownCode}
          {codeClipboard.copied ? <Check className="size-3" /> : <Copy className="size-3" />}
        </Button>
      </div>
      <p className="text-muted-foreground text-xs">
        Note: new users must enter your code when creating their account; the link alone won't track the
        referral.
      </p>
    </div>
  );
}
