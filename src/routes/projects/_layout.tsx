export { ProjectsLayout as default } from '@/features/projects/ProjectsLayout'
export { unstable_settings } from '@/features/shell/stack/nestedRouteSettings'
