export { TasksLayout as default } from '@/features/todos/TasksLayout'
