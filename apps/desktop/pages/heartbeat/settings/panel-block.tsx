/*
 * Lays out one block of a settings panel: a title with its explanation on top and the given
 * controls underneath.
 */
import type { ReactNode } from 'react';
import { SettingsDescription } from '../../ui/settings/settings-row';

export function PanelBlock({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2 py-3">
      <div>
        <h4 className="font-medium text-sm">{title}</h4>
        <SettingsDescription>{text}</SettingsDescription>
      </div>
      {children}
    </section>
  );
}
