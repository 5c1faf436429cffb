import { useNavigations } from '../../routes/navigation';
import { getWorkspaceId } from './workspace-state';

/**
 * For what shows itself once it is there, which can take seconds. Whoever has gone on to something else by then must not find
 * their words in another place. The result answers whether they have.
 */
export function watchForMove(): () => boolean {
  const { count } = useNavigations.getState();
  const workspaceId = getWorkspaceId();
  return () => useNavigations.getState().count !== count || getWorkspaceId() !== workspaceId;
}
