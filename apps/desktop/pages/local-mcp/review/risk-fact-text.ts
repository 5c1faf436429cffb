/*
 * Turns a risk fact into the sentence shown under "Safety" in a review. The switch has no default,
 * so under strict type checks a new kind of fact fails to compile until it has a sentence.
 */
import type { LocalMcpRiskFact } from '@ostral/core/local-mcp/change-review';

export function localMcpRiskFactText(fact: LocalMcpRiskFact): string {
  switch (fact.kind) {
    case 'local_command_execution':
      return `Runs local command: ${fact.command}`;
    case 'package_launcher':
      return `Runs packages through ${fact.command}`;
    case 'network_endpoint':
      return `Sends tool requests to ${fact.host}`;
    case 'secret_value':
      // Names only where the value sits, so the secret itself is not shown.
      return `Contains secret-like value at ${fact.location}`;
    case 'private_endpoint':
      return `Targets local or private endpoint ${fact.host}`;
    case 'broad_file_access':
      return `May access broad local paths through ${fact.value}`;
    case 'unverified_community_source':
      return 'Source has not been verified by Ostral';
  }
}
