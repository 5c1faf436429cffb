/*
 * Draws a small square mark for a connection: the provider's logo if one can be worked out,
 * otherwise the first letter of the connection's name. The provider is looked up from the
 * connection's type and base URL on each render, and the result decides both the content and the
 * background of the square.
 */
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelDisplayName } from '@ostral/core/models/model-names';
import { siAnthropic, siOllama, siOpenrouter, siVercel } from 'simple-icons';
import { cn } from '../../ui/cn';
import { WithTooltip } from '../../ui/tooltip';

const PROVIDER_LOGOS = {
  anthropic: siAnthropic,
  ollama: siOllama,
  openrouter: siOpenrouter,
  vercel: siVercel,
};

/** What in a base URL tells the provider; the first that matches wins. */
const PROVIDER_SIGNS = [
  ['openrouter.ai', 'openrouter'],
  ['ollama', 'ollama'],
  ['api.anthropic.com', 'anthropic'],
  ['v0.dev', 'vercel'],
  ['vercel', 'vercel'],
] as const;

type Connection = Pick<LlmConnection, 'name' | 'baseUrl' | 'defaultModel'> & { providerType?: string };

function providerFromBaseUrl(baseUrl = '') {
  // The signs are in lower case, so the URL is lowered before the search. A missing URL becomes an
  // empty string, in which no sign is found.
  return PROVIDER_SIGNS.find(([sign]) => baseUrl.toLowerCase().includes(sign))?.[1];
}

function providerLogoForConnection({ providerType, baseUrl }: Connection) {
  // A plain `anthropic` connection gets its logo whatever its base URL says.
  if (providerType === 'anthropic') return PROVIDER_LOGOS.anthropic;
  // For `anthropic_compat` the URL goes first, because another provider can speak the same
  // protocol: with "ollama" in the URL it gets the Ollama logo, and the Anthropic one only if no
  // sign matches.
  const provider =
    providerFromBaseUrl(baseUrl) ?? (providerType === 'anthropic_compat' ? 'anthropic' : undefined);
  return provider && PROVIDER_LOGOS[provider];
}

interface LlmConnectionIconProps {
  connection: Connection;
  size?: number;
  className?: string;
  showTooltip?: boolean;
}

export function LlmConnectionIcon({
  connection,
  size = 16,
  className,
  showTooltip = false,
}: LlmConnectionIconProps) {
  const logo = providerLogoForConnection(connection);
  const tooltip = showTooltip && (
    <>
      <p>{connection.name}</p>
      {connection.defaultModel && (
        <p className="text-2xs text-muted-foreground">{getModelDisplayName(connection.defaultModel)}</p>
      )}
    </>
  );
  // The letter takes 60% of the size but at least 8 pixels: 16 gives 10, while 12 would give 7 and
  // so gets 8. An empty name shows "?".
  return (
    <WithTooltip side="bottom" content={tooltip}>
      <span
        aria-hidden
        className={cn(
          'inline-flex shrink-0 items-center justify-center rounded-[3px] font-medium',
          !logo && 'bg-foreground/10',
          className,
        )}
        style={{ width: size, height: size, fontSize: Math.max(8, Math.round(size * 0.6)) }}
      >
        {logo ? (
          <svg aria-hidden="true" viewBox="0 0 24 24" className="size-full fill-current">
            <path d={logo.path} />
          </svg>
        ) : (
          connection.name.charAt(0).toUpperCase() || '?'
        )}
      </span>
    </WithTooltip>
  );
}
