import { useShowsConnectionIcons } from '../composer/model/connection-icons-setting';
import { LlmConnectionIcon } from '../composer/model/llm-connection-icon';
import { useLlmConnections } from '../stores/data/data-hooks';

/** The default connection's icon would stand on nearly every row, so only the others are marked. */
export function SessionConnectionIcon({ slug }: { slug: string }) {
  const connection = useLlmConnections().llmConnections.find((candidate) => candidate.slug === slug);
  const isShown = useShowsConnectionIcons();
  if (!isShown || !connection || connection.isDefault) return null;
  return <LlmConnectionIcon connection={connection} size={12} className="opacity-50" showTooltip />;
}
