const INHERITED =
  /^(PATH|LANG|TMPDIR|TEMP|TMP|DISPLAY|XAUTHORITY|WAYLAND_DISPLAY|SYSTEMROOT|COMSPEC|PATHEXT)$/i;

export function isInheritedVariable(name: string): boolean {
  return INHERITED.test(name);
}

/** An environment built from nothing: what a process needs to run at all, a home and the test's values. */
export function cleanEnvironment(home: string, values: Record<string, string> = {}): Record<string, string> {
  const inherited = Object.entries(process.env).flatMap(([name, value]) =>
    value !== undefined && isInheritedVariable(name) ? [[name, value] as const] : [],
  );
  return { ...Object.fromEntries(inherited), HOME: home, USERPROFILE: home, ...values };
}
