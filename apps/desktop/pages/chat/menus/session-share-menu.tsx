/*
 * Draws the share menu in a session's header. The shared address decides its form: without one it
 * offers to create a link, and with one it offers to open, copy, update or end it. The handlers
 * report their own results by toast, and the menu changes form only when the owner passes another
 * address.
 */
import { CloudUpload, Copy, Globe, Link2Off, RefreshCw, Share } from 'lucide-react';
import { memo } from 'react';
import { useIsOffered } from '../../stores/data/data-hooks';
import { appToast } from '../../ui/app-toast';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { TitlebarIconButton } from '../../ui/icon-button';
import { useTwoSteps } from '../../ui/use-two-steps';
import { linkCommands, SHARE_TOAST_ID, shareCommands } from './session-commands';

/** A page that is shared anew has another address. */
function StopSharingItem({ onRevoke }: { onRevoke: () => void }) {
  // Ending a link cannot be taken back, so the first choice only changes the text into a question
  // and the second one calls `onRevoke`.
  const { armed, onSelect } = useTwoSteps(onRevoke);
  return (
    <DropdownItem variant="destructive" onSelect={onSelect}>
      <Link2Off />
      {armed ? 'End this link for good?' : 'Stop Sharing'}
    </DropdownItem>
  );
}

interface SessionShareMenuProps {
  sessionId: string;
  /**
   * Null, undefined and an empty string all count as not shared.
   */
  sharedUrl?: string | null;
  /**
   * Disables the trigger, so no second command can be started from here while one is running.
   */
  isLoading?: boolean;
}

/**
 * The props are strings and a flag, so the memo holds through renders of the header that change
 * none of them.
 */
export const SessionShareMenu = memo(function SessionShareMenu({
  sessionId,
  sharedUrl,
  isLoading,
}: SessionShareMenuProps) {
  // Changes only the wording of the share item; the command behind it is the same.
  const reachesOthers = useIsOffered('publicLinks');
  // Updating and revoking go by the session id, so they do not need the address.
  const { share, update, revoke } = shareCommands(sessionId);
  const link = sharedUrl ? linkCommands(sharedUrl) : undefined;
  // Only opening dismisses the toast. Closing must leave it alone, because choosing an item closes
  // the menu and its result is shown under the same id.
  return (
    <DropdownMenu onOpenChange={(open) => open && appToast.dismiss(SHARE_TOAST_ID)}>
      <DropdownTrigger asChild disabled={isLoading}>
        <TitlebarIconButton
          tooltip={link ? 'Shared' : 'Share'}
          icon={link ? <CloudUpload className="text-accent" /> : <Share />}
        />
      </DropdownTrigger>
      <DropdownPanel align="end" sideOffset={8}>
        {link ? (
          <>
            <DropdownItem onSelect={link.open}>
              <Globe />
              Open in Browser
            </DropdownItem>
            <DropdownItem onSelect={link.copy}>
              <Copy />
              Copy Link
            </DropdownItem>
            <DropdownItem onSelect={update}>
              <RefreshCw />
              Update Share
            </DropdownItem>
            <DropdownSeparator />
            <StopSharingItem onRevoke={revoke} />
          </>
        ) : (
          <DropdownItem onSelect={share}>
            <Share />
            {reachesOthers ? 'Share Online' : 'Create a Link for This Computer'}
          </DropdownItem>
        )}
      </DropdownPanel>
    </DropdownMenu>
  );
});
