interface TelemetryContextChange {
  userEmail?: string | null;
  workspaceId?: string | null;
  sessionId?: string | null;
}

/** The attributes that every span of this page carries. */
const attributes = new Map<string, string>();

function change(name: string, value: string | null | undefined): void {
  if (value) attributes.set(name, value);
  else if (value !== undefined) attributes.delete(name);
}

/** An absent field leaves its attribute as it is; an empty one removes it. */
export function setRendererTelemetryContext({
  userEmail,
  workspaceId,
  sessionId,
}: TelemetryContextChange): void {
  change('user.email', userEmail);
  change('workspace.id', workspaceId);
  change('session.id', sessionId);
}

export function getRendererTelemetryContext(): Record<string, string> {
  return Object.fromEntries(attributes);
}
