import { getDefaultModelsForConnection } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelShortName } from '@ostral/core/models/model-names';
import { getModelsWithAutoOption } from '@ostral/core/models/model-selection';
import { describeAuto } from '../../composer/model/model-options';
import { useIsOffered } from '../../stores/data/data-hooks';

export function useConnectionModelOptions(connection: LlmConnection | undefined) {
  const canRoute = useIsOffered('modelRouting');
  if (!connection) return [];
  const { models, providerType } = connection;
  const listed = getModelsWithAutoOption(
    models?.length ? models : getDefaultModelsForConnection(providerType),
  ).map((model) => {
    const { id, name, description } = typeof model === 'string' ? { id: model } : model;
    return { id, name: name ?? getModelShortName(id), note: description };
  });
  return describeAuto(listed, canRoute).map(({ id, name, note }) => ({
    value: id,
    label: name,
    description: note,
  }));
}
