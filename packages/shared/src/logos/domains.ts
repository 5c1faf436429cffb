const TWO_LABEL_SUFFIXES = ['co.uk', 'com.au', 'co.nz', 'co.jp', 'com.br', 'co.in'];
const LOCAL_HOST = /^localhost$|\.local$|^[\d.]+$/;

/** The host of an address, unless it is local: a local host has no logo and its name must not leave the machine. */
export function extractPublicDomain(url: string): string | null {
  const host = URL.parse(url)?.hostname;
  return host && !LOCAL_HOST.test(host) ? host : null;
}

export function extractRootDomain(hostname: string): string {
  const labels = hostname.split('.');
  const lastTwo = labels.slice(-2).join('.');
  return TWO_LABEL_SUFFIXES.includes(lastTwo) ? labels.slice(-3).join('.') : lastTwo;
}
