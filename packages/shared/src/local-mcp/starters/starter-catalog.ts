import type { LocalMcpStarter } from './starter-builders';

/** The only source from which the settings add a local command. */
export const LOCAL_MCP_STARTERS: readonly LocalMcpStarter[] = [];
