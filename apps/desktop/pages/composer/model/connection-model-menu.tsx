/*
 * Lists the connections, each with a submenu of its models. Picking a model may also switch the
 * connection, so both are reported through one function. A connection that cannot be used stays in
 * the list, disabled, with the reason under its name.
 */
import type { LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';
import { Check } from 'lucide-react';
import { useIsOffered } from '../../stores/data/data-hooks';
import { cn } from '../../ui/cn';
import { DropdownLabel, DropdownSub, DropdownSubPanel, DropdownSubTrigger } from '../../ui/dropdown-menu';
import type { ModelChoiceProps } from '../composer-props';
import { ChoiceList } from './choice-list';
import { useShowsConnectionIcons } from './connection-icons-setting';
import { LlmConnectionIcon } from './llm-connection-icon';
import { describeAuto, modelsOf } from './model-options';

interface ConnectionModelMenuProps
  extends Pick<ModelChoiceProps, 'connectionFixed' | 'onConnectionChange' | 'onModelChange'> {
  connections: readonly LlmConnectionWithStatus[];
  effectiveConnection?: string;
  currentModel: string;
}

export function ConnectionModelMenu({
  connections,
  effectiveConnection,
  currentModel,
  connectionFixed,
  onConnectionChange,
  onModelChange,
}: ConnectionModelMenuProps) {
  const canRoute = useIsOffered('modelRouting');
  const showsIcons = useShowsConnectionIcons();

  function choose(modelId: string, slug: string): void {
    // The connection is reported first, and only if it differs. The model callback gets the slug
    // as well, because effectiveConnection still holds the old one during this call.
    if (slug !== effectiveConnection) onConnectionChange?.(slug);
    onModelChange?.(modelId, slug);
  }

  return (
    <>
      <DropdownLabel className="uppercase tracking-wide">Anthropic</DropdownLabel>
      {connections.map((connection) => {
        const { slug, name, isAuthenticated } = connection;
        const isEffective = slug === effectiveConnection;
        // A missing sign-in is named before the fixed connection, so a row shows one reason at
        // most. With connectionFixed, only the effective connection can stay open; if
        // effectiveConnection is undefined, none does.
        const obstacle =
          (!isAuthenticated && 'Not authenticated') ||
          (connectionFixed && !isEffective && 'For new chats only');
        // Connections may offer the same model id, so those that are not effective pass null as
        // the chosen model and the tick appears under one connection only.
        return (
          <DropdownSub key={slug}>
            <DropdownSubTrigger disabled={Boolean(obstacle)} className={cn(isEffective && 'bg-foreground/4')}>
              {showsIcons && <LlmConnectionIcon connection={connection} size={14} />}
              <span>
                {name}
                {obstacle && <span className="block text-2xs text-muted-foreground">{obstacle}</span>}
              </span>
              {isEffective && <Check />}
            </DropdownSubTrigger>
            <DropdownSubPanel minWidth="min-w-55">
              <ChoiceList
                choices={describeAuto(modelsOf(connection), canRoute)}
                chosen={isEffective ? currentModel : null}
                onChoose={(modelId) => choose(modelId, slug)}
              />
            </DropdownSubPanel>
          </DropdownSub>
        );
      })}
    </>
  );
}
