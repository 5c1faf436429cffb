/**
 * Lists a tool's name and, where there is one, its input as indented JSON. Null, undefined and
 * objects or arrays without keys count as no input, so {} and [] leave out the second row, whereas
 * 0, false and an empty string still get one.
 */
function hasToolInput(input: unknown): boolean {
  return (
    input !== null && input !== undefined && (typeof input !== 'object' || Object.keys(input).length > 0)
  );
}

export function ToolInputSection({ toolName, input }: { toolName: string; input: unknown }) {
  return (
    <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-2 rounded-lg border p-3 text-xs">
      <dt className="text-muted-foreground">Tool</dt>
      <dd className="wrap-anywhere font-mono">{toolName}</dd>
      {hasToolInput(input) && (
        <>
          <dt className="text-muted-foreground">Input</dt>
          <dd className="wrap-anywhere whitespace-pre-wrap font-mono">{JSON.stringify(input, null, 2)}</dd>
        </>
      )}
    </dl>
  );
}
