import { type Actions, everybody, needs, saving } from '../../actions'
import { answered, checkAnswers } from '../categories/attributes'
import { refuse } from '../../books'
import { project, type Project } from './kinds'

const noDate = '1900-01-01'

const inList = ({ id, project_name, begin_date, end_date, status, sort_id, remark, add_time }: Project) => ({
  id,
  project_name,
  begin_date: begin_date || noDate,
  end_date: end_date || noDate,
  status,
  sort_id,
  remark,
  add_time,
})

export const ProjectService: Actions = {
  GetProjectList: everybody((fields, { book }) => {
    const { status, is_enabled, is_shop, keyword } = fields
    const where = { status, is_enabled, is_shop }
    const { rows, count } = book.list(project, { where, keyword, order: 'sort_id', page: fields })
    const answersOf = answered(book)
    return {
      ProjectList: rows.map((row) => ({ ...inList(row), attribute: answersOf(row).attribute })),
      RecordCount: count,
    }
  }),

  SaveProject: needs(saving('project_list', 'projectId'), ({ projectId, ...fields }, { book }) => {
    const saved = book.save(project, fields, projectId)
    if (!saved.project_name) refuse('请填写项目名称')
    checkAnswers(book, project, saved)
  }),
}
