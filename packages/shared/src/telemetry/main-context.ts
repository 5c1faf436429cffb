interface MainContextUpdate {
  deviceId?: string;
  appVersion?: string;
  userEmail?: string | null;
  workspaceId?: string | null;
  sessionId?: string | null;
  logFilePath?: string | null;
}

const mainContext = new Map<string, string>();

function update(attribute: string, value: string | null | undefined): void {
  if (value) mainContext.set(attribute, value);
  else if (value !== undefined) mainContext.delete(attribute);
}

/** Changes what is stamped on every later span. An absent value is left alone; an empty one is removed. */
export function setMainTelemetryContext(values: MainContextUpdate): void {
  update('device.id', values.deviceId);
  update('app.version', values.appVersion);
  update('user.email', values.userEmail);
  update('workspace.id', values.workspaceId);
  update('session.id', values.sessionId);
  if (values.logFilePath) update('log.file.path', values.logFilePath);
}

export function getMainTelemetryContext(): Record<string, string> {
  return Object.fromEntries(mainContext);
}
