/*
 * Shares the contract presentation with the rows; without a provider it is built from no entries.
 */
import { createContext } from 'react';
import { buildTaskContractPresentation } from '../transcript/task-contract-presentation';

export const TaskContractContext = createContext(buildTaskContractPresentation([]));
