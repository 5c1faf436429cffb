import { createRoot } from 'react-dom/client';
import '../styles/index.css';

const mode = await window.ostral.getWindowMode();
const root = document.getElementById('root');
if (root) createRoot(root).render(<main className="p-8">Ostral: {mode} window</main>);
