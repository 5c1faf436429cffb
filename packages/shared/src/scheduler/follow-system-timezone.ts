/**
 * Node reads the machine's time zone once, which a traveller's clock leaves behind. Any change of TZ has it read again,
 * even this one, which changes nothing. A zone that the user set there stays.
 */
export function followSystemTimezone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}
