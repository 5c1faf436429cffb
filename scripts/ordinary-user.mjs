// Plain JavaScript, because a fresh clone runs it on whatever Node the machine has.
import { spawnSync } from 'node:child_process';

const isRoot = process.getuid?.() === 0;

/** In a user namespace root is an ordinary user who still owns its files, so nothing has to be copied or given away. */
const AS_ORDINARY_USER = ['unshare', '--user', '--map-user=1000', '--map-group=1000'];

function refuse(reason) {
  console.error(reason);
  process.exit(1);
}

/** Goes before a command that the agent engine is part of, because that refuses to run as root. */
export function asOrdinaryUser() {
  if (!isRoot) return [];
  const [command, ...args] = AS_ORDINARY_USER;
  if (spawnSync(command, [...args, 'true']).status !== 0)
    refuse('This cannot run as root here, because user namespaces are off. Run it as an ordinary user.');
  return AS_ORDINARY_USER;
}

/** The same for the application itself. Its agent may change all that is root's, so root has to ask for it. */
export function appAsOrdinaryUser() {
  if (isRoot && process.env.IS_SANDBOX !== '1')
    refuse(
      'Ostral cannot run as root, because its agent refuses to. Start it as an ordinary user or, in a container, with IS_SANDBOX=1 in the environment.',
    );
  return asOrdinaryUser();
}
