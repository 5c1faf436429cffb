import { getDefaultModelsForConnection } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelShortName } from '@ostral/core/models/model-names';
import { getModelsWithAutoOption } from '@ostral/core/models/model-selection';

export function connectionModelOptions({ models, providerType }: LlmConnection) {
  return getModelsWithAutoOption(models?.length ? models : getDefaultModelsForConnection(providerType)).map(
    (model) =>
      typeof model === 'string'
        ? { value: model, label: getModelShortName(model) }
        : {
            value: model.id,
            label: model.name ?? getModelShortName(model.id),
            description: model.description,
          },
  );
}
