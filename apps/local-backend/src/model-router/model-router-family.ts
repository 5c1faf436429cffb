import { MODEL_ROUTING_MODES } from '@ostral/core/models/routing-policy';
import { z } from 'zod';
import type { Family } from '../family';
import { answerData, readJson } from '../http/json';

const selectBody = z.object({ input: z.string(), mode: z.enum(MODEL_ROUTING_MODES) });

export const modelRouterFamily: Family = {
  name: 'model-router',
  routes(app) {
    // There is no classifier here, so every turn keeps its base model. The reason means "router not configured".
    app.post('/api/v1/model-router/select', async (c) => {
      await readJson(c, selectBody);
      return answerData(c, { action: 'use_base', difficulty: null, reason: 'missing_api_key' });
    });
  },
};
