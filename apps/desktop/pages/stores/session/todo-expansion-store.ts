import { create } from 'zustand';

interface TodoExpansionStore {
  expandedTodoId: string | null;
  setExpandedTodoId: (id: string | null) => void;
  toggleExpandedTodoId: (id: string) => void;
}

export const useTodoExpansionStore = create<TodoExpansionStore>((set) => ({
  expandedTodoId: null,
  setExpandedTodoId: (expandedTodoId) => set({ expandedTodoId }),
  toggleExpandedTodoId: (id) =>
    set(({ expandedTodoId }) => ({ expandedTodoId: expandedTodoId === id ? null : id })),
}));
