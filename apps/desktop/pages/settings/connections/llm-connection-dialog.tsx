import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { X } from 'lucide-react';
import { FullscreenOverlay } from '../../rich-content/preview/fullscreen-overlay';
import { IconButton } from '../../ui/icon-button';
import { ApiKeyForm } from './api-key-form';
import { MethodChoice } from './method-choice';
import { SubscriptionSignIn } from './subscription-sign-in';
import { useLlmConnectionSetup } from './use-llm-connection-setup';

const VIEWS = { pick: MethodChoice, oauth: SubscriptionSignIn, api_key: ApiKeyForm, sail: ApiKeyForm };

interface LlmConnectionDialogProps {
  /** The connection to re-authenticate. Without one, the dialog adds a connection. */
  connection?: LlmConnection;
  onClose: () => void;
}

/** Open while it is mounted, so that a typed key does not outlive it. */
export function LlmConnectionDialog({ connection, onClose }: LlmConnectionDialogProps) {
  const setup = useLlmConnectionSetup(connection, onClose);
  const View = VIEWS[setup.state.method];
  return (
    <FullscreenOverlay isOpen accessibleTitle="AI connection" onClose={onClose}>
      <View setup={setup} />
      <IconButton label="Close (Esc)" size="lg" className="fixed top-5 right-5" onClick={onClose}>
        <X />
      </IconButton>
    </FullscreenOverlay>
  );
}
