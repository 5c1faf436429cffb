import { MINIMAX_CONNECTION_SLUG } from '@ostral/core/llm-connections/provider-presets';
import { CreditCard, KeyRound, type LucideIcon, Sailboat, Sparkles, Zap } from 'lucide-react';
import { useAppStore } from '../../stores/app/app-store';
import { useConfig, useIsOffered, useLlmConnections } from '../../stores/data/data-hooks';
import type { SetupMethod } from './setup-state';
import { SetupStep, type SetupViewProps } from './setup-step';

interface ConnectionMethodTileProps {
  icon: LucideIcon;
  title: string;
  description: string;
  disabled: boolean;
  onClick: () => void;
}

function ConnectionMethodTile({
  icon: Icon,
  title,
  description,
  disabled,
  onClick,
}: ConnectionMethodTileProps) {
  return (
    <button
      type="button"
      className="focus-ring flex w-full items-center gap-3 rounded-xl bg-card p-3 text-left shadow-minimal transition-colors hover:bg-foreground-3 disabled:pointer-events-none disabled:opacity-50"
      disabled={disabled}
      onClick={onClick}
    >
      <span className="flex size-9 shrink-0 items-center justify-center rounded-lg bg-foreground/5">
        <Icon className="size-4" />
      </span>
      <span>
        <span className="block font-medium">{title}</span>
        <span className="block text-muted-foreground text-xs">{description}</span>
      </span>
    </button>
  );
}

export function MethodChoice({ setup: { state, dispatch, isBusy, setUpManaged } }: SetupViewProps) {
  const includesUsage = useIsOffered('includedUsage');
  const offersSubscription = useConfig().data?.claudeSubscriptionConfigured;
  const offersMiniMax = useIsOffered('minimax');
  const opens = (method: SetupMethod) => ({
    disabled: isBusy,
    onClick: () => dispatch({ type: 'set-method', method }),
  });
  const { llmConnections } = useLlmConnections();
  const hasCredentialIssue = useAppStore((store) => store.credentialHealthIssues.length > 0);
  const managed = (slug: string, description: string) => {
    // It needs no credentials, so setting it up again would change nothing.
    const isSetUp = !hasCredentialIssue && llmConnections.some((connection) => connection.slug === slug);
    const idleDescription = isSetUp ? 'Already among your connections' : description;
    return {
      description: isBusy ? 'Setting up...' : idleDescription,
      disabled: isBusy || isSetUp,
      onClick: () => void setUpManaged(slug),
    };
  };
  return (
    <SetupStep
      title="Add Connection"
      subtitle="Choose how to connect your model provider."
      error={state.error}
    >
      {offersSubscription && (
        <ConnectionMethodTile
          icon={CreditCard}
          title="Claude Pro / Max"
          description="Use your Claude subscription via OAuth"
          {...opens('oauth')}
        />
      )}
      <ConnectionMethodTile
        icon={KeyRound}
        title="Anthropic API Key"
        description="Use your own Anthropic API key"
        {...opens('api_key')}
      />
      {offersMiniMax && (
        <ConnectionMethodTile
          icon={Zap}
          title="MiniMax"
          {...managed(MINIMAX_CONNECTION_SLUG, 'Use MiniMax managed by Ostral')}
        />
      )}
      <ConnectionMethodTile
        icon={Sailboat}
        title="Sail"
        description="Use Sail Research with an Anthropic-compatible API key (GLM, Kimi, DeepSeek)"
        {...opens('sail')}
      />
      <ConnectionMethodTile
        icon={Sparkles}
        title="Claude Managed by Ostral"
        {...managed(
          'managed-claude',
          includesUsage ? 'Free during beta — no API key needed' : 'Use the API key that you signed in with',
        )}
      />
    </SetupStep>
  );
}
