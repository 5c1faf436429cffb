// Scripts for the backend's sandbox. Whatever the agent supplies enters them only as a JSON literal.

export function buildSearchScript(query: string, limit: number): string {
  return `return await tools.search({ query: ${JSON.stringify(query)}, limit: ${limit} });`;
}

/** Calls one tool, so that the sandbox observes its result, and returns the result's shape without its values. */
export function buildDiscoverContractScript(path: string, args: Record<string, unknown>): string {
  return `const path = ${JSON.stringify(path)};
const args = ${JSON.stringify(args)};
const before = await tools.describe.tool({ path });
const result = await tools[path](args);
if (!result.ok) return { ok: false, path, error: result.error, describedBefore: before };
const after = await tools.describe.tool({ path });
const shape = await tools.inspect.shape(result.data);
return {
  ok: true,
  path,
  outputContractSource: after.outputContractSource ?? "runtime_observation",
  outputTypeScript: after.outputTypeScript,
  discoveredOutputContract: after.discoveredOutputContract ?? {
    candidateCollections: shape.candidateCollections,
    scalarPaths: shape.scalarPaths,
    stats: shape.stats,
    truncated: shape.truncated,
  },
};`;
}
