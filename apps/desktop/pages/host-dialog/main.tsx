/*
 * Asks the host what to show and renders either a message box or a file picker from the reply.
 */
import { createRoot } from 'react-dom/client';
import { answer, callHost } from './call-host';
import { FilePicker } from './file-picker';
import { MessageBox } from './message-box';
import './host-dialog.css';

// Registered before the awaited request, so Escape can cancel even while the description is still
// on its way.
window.addEventListener('keydown', (event) => event.key === 'Escape' && answer(null));

const dialog = await callHost('describe', null);
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    'messageBox' in dialog ? <MessageBox {...dialog.messageBox} /> : <FilePicker {...dialog.filePicker} />,
  );
}
