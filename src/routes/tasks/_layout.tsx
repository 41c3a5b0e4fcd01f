export { TodosLayout as default } from '@/features/todos/TodosLayout'
