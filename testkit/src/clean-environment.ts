const INHERITED =
  /^(PATH|LANG|TMPDIR|TEMP|TMP|DISPLAY|XAUTHORITY|WAYLAND_DISPLAY|SYSTEMROOT|COMSPEC|PATHEXT|PROGRAMFILES.*)$/i;

export function isInheritedVariable(name: string): boolean {
  return INHERITED.test(name);
}

/** What leaves the machine ends at a closed port, as an engine with its telemetry on would call its maker. */
export const NO_WAY_OUT = {
  HTTP_PROXY: 'http://127.0.0.1:9',
  HTTPS_PROXY: 'http://127.0.0.1:9',
  NO_PROXY: '127.0.0.1,localhost',
};

/** An environment built from nothing: what a process needs to run at all, a home and the test's values. */
export function cleanEnvironment(home: string, values: Record<string, string> = {}): Record<string, string> {
  const inherited = Object.entries(process.env).flatMap(([name, value]) =>
    value !== undefined && isInheritedVariable(name) ? [[name, value] as const] : [],
  );
  return { ...Object.fromEntries(inherited), HOME: home, USERPROFILE: home, ...NO_WAY_OUT, ...values };
}
