import { HOST_DIALOG_PATH_PREFIX, type HostDialogCalls } from '@ostral/contract/host-dialog';

const token = new URLSearchParams(location.search).get('token');

/** A dialog has no bridge: it speaks to the host that drew it, and to nothing else. */
export async function callHost<Name extends keyof HostDialogCalls>(
  name: Name,
  params: HostDialogCalls[Name]['params'],
): Promise<HostDialogCalls[Name]['result']> {
  const response = await fetch(`${HOST_DIALOG_PATH_PREFIX}${token}/${name}`, {
    method: 'POST',
    body: JSON.stringify(params),
  });
  if (!response.ok) throw new Error(await response.text());
  return response.json();
}

/** The host closes the window on an answer, so no reply is awaited. */
export function answer(choice: HostDialogCalls['answer']['params']): void {
  callHost('answer', choice).catch(() => {});
}
