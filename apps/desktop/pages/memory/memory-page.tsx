/*
 * Chooses between the personal and the team view from the route, the last tab and whether team
 * memories are enabled. The team list is loaded here and handed down with its reload function,
 * while the personal view gets only a filename and loads its own list.
 */
import { User, Users } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { navigate } from '../routes/navigation';
import type { RouteScreenProps } from '../routes/route-screen-props';
import { SegmentedControl } from '../ui/segmented-control';
import { PersonalMemoryView } from './personal/personal-memory-view';
import { TeamMemoryView } from './team/team-memory-view';
import { useLoaded } from './use-loaded';

const TABS = [
  { value: 'personal', label: 'My Memories', icon: <User /> },
  { value: 'team', label: 'Team Memories', icon: <Users /> },
] as const;

type MemoryTab = (typeof TABS)[number]['value'];

const listTeamMemories = () => rpc('teamMemory.list');

export function MemoryPage({ match }: RouteScreenProps<'memory'>) {
  const { teamMemory, filename } = match.selection ?? {};
  const [tab, setTab] = useState<MemoryTab>('personal');
  // The route decides as long as it names a memory, and its tab stays when that is closed.
  const routedTab = (teamMemory && 'team') || (filename && 'personal') || tab;
  // Setting state while rendering makes React render again before the children, and the comparison
  // keeps it from looping. With a team memory in the route and 'personal' as the tab, routedTab is
  // 'team'; the tab becomes 'team' and stays so once the selection is gone.
  if (routedTab !== tab) setTab(routedTab);
  const { data: team, reload } = useLoaded(listTeamMemories);
  useEffect(() => ipcClient.onTeamMemoriesChanged(() => void reload()), [reload]);

  const tabs = team?.enabled && (
    <SegmentedControl
      aria-label="Whose memories"
      className="*:basis-0 @max-[300px]:flex-col @max-[300px]:*:basis-auto"
      options={TABS}
      value={tab}
      onValueChange={(next) => {
        // Both calls are needed: while the route still names a memory, routedTab would set the tab
        // back.
        navigate({ kind: 'memory' });
        setTab(next);
      }}
    />
  );

  return team?.enabled && tab === 'team' ? (
    <TeamMemoryView tabs={tabs} selectedSlug={teamMemory} memories={team.memories} reload={reload} />
  ) : (
    <PersonalMemoryView tabs={tabs} selectedFilename={filename} />
  );
}
