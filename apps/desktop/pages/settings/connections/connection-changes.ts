import { resource, rpc } from '../../bridge-client/requests';
import { invalidateResource } from '../../stores/data/data-store';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { expectSuccess } from './llm-outcome';

async function change(request: Promise<unknown>, failureName: string, errorType: string): Promise<void> {
  await request.catch((error: unknown) => reportActionFailure(failureName, errorType, error));
  await invalidateResource('llmConnections');
}

export function renameConnection(slug: string, name: string): Promise<void> {
  return change(
    resource('llmConnections', 'update', { slug, name }),
    'Failed to rename connection',
    'connection_rename_failed',
  );
}

export function deleteConnection(slug: string): Promise<void> {
  return change(
    resource('llmConnections', 'delete', { slug }),
    'Failed to delete connection',
    'connection_delete_failed',
  );
}

export function setDefaultConnection(slug: string): Promise<void> {
  return change(
    expectSuccess(rpc('llm.setDefault', { slug })),
    'Failed to set default connection',
    'set_default_connection_failed',
  );
}

export function setDefaultModel(slug: string, defaultModel: string): Promise<void> {
  return change(
    resource('llmConnections', 'update', { slug, defaultModel }),
    'Failed to set default model',
    'set_default_model_failed',
  );
}
