/*
 * Provides the selects for an automation's model and thinking level, in both of which null means
 * the default. Neither keeps state: the value comes in as a prop and a choice goes straight back
 * out. The model select builds its choices from the connection's models and makes sure that the
 * current one is among them.
 */
import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import {
  EFFORT_OPTIONS,
  type EffortLevel,
  effortLabel,
  FACTORY_DEFAULT_THINKING,
} from '@ostral/core/models/effort';
import { getModelDisplayName } from '@ostral/core/models/model-names';
import { normalizeModelSelectionId } from '@ostral/core/models/model-registry';
import { deriveModelControlState } from '../composer/model/model-options';
import { useConfig, useLlmConnections } from '../stores/data/data-hooks';
import { ChoiceSelect } from './choice-select';

interface AutomationModelSelectProps {
  model: string | null;
  onModelChange: (model: string | null) => void;
  /**
   * Called when the menu opens, not when a model is chosen. The run settings use it to reveal the
   * thinking row.
   */
  onOpen: () => void;
}

/** Offers the models of the default connection, which is the one that runs use. */
export function AutomationModelSelect({ model, onModelChange, onOpen }: AutomationModelSelectProps) {
  const { llmConnections } = useLlmConnections();
  const { connection, availableModels } = deriveModelControlState(undefined, undefined, llmConnections);
  // Keyed by normalized id, so ids that normalize to the same one share an entry, with the last
  // name kept.
  const names = new Map(availableModels.map(({ id, name }) => [normalizeModelSelectionId(id), name]));
  // A model that the connection does not list runs as one that it does.
  const shown =
    model && !names.has(model)
      ? normalizeModelSelectionId(resolveModelOn(connection, model) ?? model)
      : model;
  // A model that still is not listed after resolving gets an entry of its own, so that the select
  // has a choice to match its value.
  if (shown && !names.has(shown)) names.set(shown, getModelDisplayName(shown));
  return (
    <ChoiceSelect
      label="Automation model"
      className="w-42"
      value={shown}
      choices={[
        { value: null, label: 'Default model' },
        ...[...names].map(([value, label]) => ({ value, label })),
      ]}
      onChange={onModelChange}
      onOpenChange={(open) => open && onOpen()}
    />
  );
}

interface AutomationEffortSelectProps {
  effort: EffortLevel | null;
  onEffortChange: (effort: EffortLevel | null) => void;
}

export function AutomationEffortSelect({ effort, onEffortChange }: AutomationEffortSelectProps) {
  // Used for the label alone. Picking the default entry reports null, not this level, so the
  // automation is not pinned to it.
  const defaultEffort = useConfig().data?.defaultEffort ?? FACTORY_DEFAULT_THINKING;
  return (
    <ChoiceSelect
      label="Automation thinking level"
      className="w-42"
      value={effort}
      choices={[
        { value: null, label: `Default (${effortLabel(defaultEffort)})` },
        ...EFFORT_OPTIONS.map((value) => ({ value, label: effortLabel(value) })),
      ]}
      onChange={onEffortChange}
    />
  );
}
