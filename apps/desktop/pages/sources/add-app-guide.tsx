import { Plug } from 'lucide-react';
import { CodeBlock } from '../rich-content/code/code-block';
import { useDataStore } from '../stores/data/data-state';
import { invalidateResource } from '../stores/data/data-store';
import { appToast } from '../ui/app-toast';
import { Button } from '../ui/button';
import { EmptyMessage } from '../ui/empty-state';
import { toastFailure } from '../ui/toast-failure';

const EXAMPLE = `{
  "connectors": [
    {
      "slug": "gmail",
      "name": "Gmail",
      "url": "https://mcp.example.com/gmail",
      "headers": {
        "Authorization": { "prefix": "Bearer ", "variable": "TOKEN" }
      },
      "selfIdentifiers": ["you@example.com"]
    }
  ]
}`;

/** Names what can be connected, which the list may have shown since the user came back from their editor. */
async function checkAgain(): Promise<void> {
  await invalidateResource('integrations');
  const { integrations, errors } = useDataStore.getState();
  const found = integrations
    // Those that come with a Mac are in no file.
    .filter(({ status, type }) => status === 'available' && type !== 'local')
    .map(({ name }) => name);
  if (errors.integrations) {
    // The list says so too, where a second press would change nothing.
    if (integrations.length > 0) toastFailure('Failed to load apps', errors.integrations);
  } else if (found.length > 0)
    appToast.info(`Found ${found.join(', ')}`, { description: 'Press “Connect” beside it in the list.' });
  else appToast('No new app found', { description: 'Save the file with the app in it, then check again.' });
}

/** For a backend without a catalog of its own, whose apps the user lists. */
export function AddAppGuide({ isFirst }: { isFirst: boolean }) {
  return (
    <EmptyMessage
      className="overflow-y-auto pb-16 [&>div:last-child]:max-w-xl"
      icon={<Plug />}
      title={isFirst ? 'Add your first app' : 'Add an app'}
      description={
        <>
          An app is an MCP server that you list in <code>backend/connectors.json</code> in Ostral's
          configuration folder (<code>~/.ostral</code> by default). Keep its secret in an environment
          variable.
        </>
      }
    >
      <div className="flex min-w-0 flex-1 flex-col items-center gap-4">
        <div className="w-full text-left">
          <CodeBlock code={EXAMPLE} language="json" />
        </div>
        <Button variant="outline" size="sm" onClick={() => void checkAgain()}>
          Check again
        </Button>
      </div>
    </EmptyMessage>
  );
}
