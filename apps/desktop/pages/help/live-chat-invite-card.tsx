/*
 * Offers live chat in a small corner card once the user has sent enough messages and has not
 * dismissed the invite. The message count and the dismissed flag live in a shared store, and the
 * close button and the chat button both end in the same dismissal. Since the card sits inside
 * AnimatePresence, it plays its exit animation before it is removed.
 */
import { X } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { productLinks, useOpenProductLink } from '../platform/product-links';
import { dismissLiveChatInvite, useLiveChatInviteStore } from '../stores/app/live-chat-invite-store';
import { Button } from '../ui/button';
import { IconButton } from '../ui/icon-button';

const MESSAGES_BEFORE_INVITE = 10;
/**
 * Serves as both the entry and the exit pose, so the card leaves the way it came: 8px lower,
 * slightly smaller and transparent.
 */
const AWAY = { opacity: 0, y: 8, scale: 0.95 };

export function LiveChatInviteCard() {
  // With 9 messages sent this is false, and from the 10th on it stays true until the invite is
  // dismissed.
  const isDue = useLiveChatInviteStore(
    (state) => state.chatMessagesSent >= MESSAGES_BEFORE_INVITE && !state.liveChatInviteDismissed,
  );
  const openLiveChat = useOpenProductLink('liveChat', 'Live chat');
  return (
    <AnimatePresence>
      {isDue && productLinks.liveChat && (
        <motion.div
          // The update card takes the same corner, and goes first.
          className="popover-styled fixed bottom-4 left-4 z-panel w-[calc(var(--sidebar-width,260px)-32px)] p-3 peer-[aside]/update:hidden"
          initial={AWAY}
          animate={{ opacity: 1, y: 0, scale: 1 }}
          exit={AWAY}
          transition={{ duration: 0.2 }}
        >
          <div className="flex items-center justify-between font-medium">
            Need help?
            <IconButton
              size="sm"
              label="Dismiss live chat invite"
              tooltip={null}
              onClick={dismissLiveChatInvite}
            >
              <X />
            </IconButton>
          </div>
          <p className="mt-1 mb-3 text-muted-foreground text-xs">
            Talk with a human from Ostral when something is getting in your way.
          </p>
          <Button
            size="sm"
            className="w-full bg-accent-text hover:bg-accent-text/90"
            onClick={() => {
              // Accepting the invite also dismisses it, otherwise the card would stay up after the
              // chat was opened.
              openLiveChat();
              dismissLiveChatInvite();
            }}
          >
            Live chat
          </Button>
        </motion.div>
      )}
    </AnimatePresence>
  );
}
