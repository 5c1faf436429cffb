import type { Attributes } from '@opentelemetry/api';
import type { StoredConfig } from '@ostral/core/config/stored-config';

export interface ConfigMigration {
  name: string;
  /** Changes a working copy in place. A deferred migration is not recorded and runs again at the next start. */
  run(config: StoredConfig): { status: 'applied' | 'deferred'; attributes?: Attributes };
}
