/*
 * Joins the stored tasks and projects with the section order, the task order and the sectioning,
 * and hands all of them to buildOrderedProjectSections.
 */
import { useMemo } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { buildOrderedProjectSections, type ProjectSections } from './project-sections';
import { useSectionOrder, useTaskOrder } from './task-order';
import { useSectioning } from './use-sectioning';

export function useProjectSections(): ProjectSections {
  const tasks = useDataStore((state) => state.tasks);
  const projects = useDataStore((state) => state.projects);
  const [sectionOrder] = useSectionOrder();
  const { getOrder: getTaskOrder } = useTaskOrder();
  const sectioning = useSectioning();
  // Holds while its five inputs keep their references; a getTaskOrder made anew per render would
  // rebuild the sections each time.
  return useMemo(
    () => buildOrderedProjectSections(tasks, projects, { sectionOrder, getTaskOrder }, sectioning),
    [tasks, projects, sectionOrder, getTaskOrder, sectioning],
  );
}
