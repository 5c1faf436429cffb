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
  const routedTab: MemoryTab = teamMemory ? 'team' : 'personal';
  const [chosenTab, setChosenTab] = useState(routedTab);
  const tab = teamMemory || filename ? routedTab : chosenTab;
  const { data: team, reload } = useLoaded(listTeamMemories);
  useEffect(() => ipcClient.onTeamMemoriesChanged(() => void reload()), [reload]);

  const tabs = team?.enabled && (
    <SegmentedControl
      aria-label="Whose memories"
      className="*:basis-0 @max-[300px]:flex-col @max-[300px]:*:basis-auto"
      options={TABS}
      value={tab}
      onValueChange={(next) => {
        setChosenTab(next);
        navigate({ kind: 'memory' });
      }}
    />
  );

  return team?.enabled && tab === 'team' ? (
    <TeamMemoryView
      key={teamMemory}
      tabs={tabs}
      initialSlug={teamMemory}
      memories={team.memories}
      reload={reload}
    />
  ) : (
    <PersonalMemoryView key={filename} tabs={tabs} initialFilename={filename} />
  );
}
