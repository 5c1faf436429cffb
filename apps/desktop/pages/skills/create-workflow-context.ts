import { createContext } from 'react';

/** Starts a chat in which the agent writes a new workflow with the user. */
export const CreateWorkflowContext = createContext<(() => Promise<void>) | null>(null);
