const VARIABLE_NAMES = [
  'workspaceId',
  'memoryPath',
  'contactsPath',
  'sessionTranscripts',
  'connectedApps',
  'slackDiscoveryRules',
  'slackWorkspacesBlock',
  'mobileLogPendingCount',
  'lastRun',
] as const;

type VariableName = (typeof VARIABLE_NAMES)[number];
export type HeartbeatPromptVariables = Record<VariableName, string>;

const CONDITIONAL_BLOCK = /<!-- @if (\w+) -->\n([\s\S]*?)<!-- @endif -->\n/g;
const PLACEHOLDER = /\{(\w+)\}/g;

function isVariableName(name: string): name is VariableName {
  return VARIABLE_NAMES.some((known) => known === name);
}

/** The first condition that is none of the variables. No run can start with it. */
export function findUnknownCondition(template: string): string | undefined {
  return [...template.matchAll(CONDITIONAL_BLOCK)]
    .flatMap(([, name]) => name ?? [])
    .find((name) => !isVariableName(name));
}

/**
 * Keeps each `@if` block whose variable is not empty, then fills in the {placeholders}. That is one pass, so a
 * placeholder inside a value, such as a chat's text, stays as it was written.
 */
export function renderHeartbeatPromptTemplate(template: string, variables: HeartbeatPromptVariables): string {
  return template
    .replace(CONDITIONAL_BLOCK, (_block, name: string, body: string) => {
      if (!isVariableName(name)) throw new Error(`unknown heartbeat prompt conditional: @if ${name}`);
      return variables[name] ? body : '';
    })
    .replace(PLACEHOLDER, (placeholder, name: string) =>
      isVariableName(name) ? variables[name] : placeholder,
    );
}
