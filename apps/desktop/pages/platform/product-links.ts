import { useCallback } from 'react';
import { appToast } from '../ui/app-toast';
import { usePlatformActionsContext } from './platform-actions';

/** Outside addresses, taken from the environment when the pages are built. None has a default. */
export const productLinks = {
  liveChat: import.meta.env.OSTRAL_LINK_LIVE_CHAT,
  scheduleCall: import.meta.env.OSTRAL_LINK_SCHEDULE_CALL,
  community: import.meta.env.OSTRAL_LINK_COMMUNITY,
  connectorRequest: import.meta.env.OSTRAL_LINK_CONNECTOR_REQUEST,
} satisfies Record<string, string | undefined>;

/** Opens one of the addresses in the browser, or says that this build lacks it. `name` starts that sentence. */
export function useOpenProductLink(link: keyof typeof productLinks, name: string): () => void {
  const { onOpenUrl } = usePlatformActionsContext();
  return useCallback(() => {
    const url = productLinks[link];
    if (url) onOpenUrl?.(url);
    else appToast.info(`${name} is not set up in this build of Ostral.`);
  }, [link, name, onOpenUrl]);
}
