export { ProjectsLayout as default } from '@/features/projects/ProjectsLayout'
