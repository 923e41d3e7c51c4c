// All controls on one page, for the eye: `npm run dev`, then open /specimen.html. It isn't part of the program.
import { Copy, FolderInput, Mic, Pencil, Plus, Search, Trash, Upload } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import './styles/index.css'
import './specimen.css'
import { ConfirmProvider } from './components/ConfirmDialog/ConfirmProvider.tsx'
import { useConfirm } from './components/ConfirmDialog/use-confirm.ts'
import { OpenFolderGlyph, SkillGlyph } from './components/icons/glyphs.ts'
import { Icon } from './components/icons/Icon.tsx'
import { QuickSelect } from './components/QuickSelect/QuickSelect.tsx'
import { ContextMenu, MenuItem } from './components/ui/ContextMenu.tsx'
import { Empty } from './components/ui/Empty.tsx'
import { Field } from './components/ui/Field.tsx'
import { IconButton } from './components/ui/IconButton.tsx'
import { Notice } from './components/ui/Notice.tsx'
import { Segmented } from './components/ui/Segmented.tsx'
import { Switch } from './components/ui/Switch.tsx'
import { Tabs } from './components/ui/Tabs.tsx'
import { ShortcutProvider } from './shortcuts/ShortcutProvider.tsx'
import { GlobalToastHost } from './toast/GlobalToastHost.tsx'
import { showToast } from './toast/toast.ts'

/**
 * Puts one group of controls under a heading. The titles are mostly the CSS class or the control
 * on show, such as `btn` or `icon-btn`, so that a look on the page can be traced back to its
 * style.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="meta">{title}</h2>
      {children}
    </section>
  )
}

/**
 * Shows the controls side by side in their different states: normal, disabled, busy, pressed, with
 * an error. A few are live and keep their value in the state below; the others are fixed samples
 * with literal texts and numbers. The switches with an empty `onChange` stay as they are drawn,
 * since their `checked` never changes. The text inputs, checkboxes and radio buttons are
 * uncontrolled: they start from their default and the browser keeps what is entered, even when a
 * state change renders the page again.
 */
function Specimen() {
  // The type has to list the same values as the options of the `Segmented` below, because its
  // `onChange` is this setter. The first option is chosen at the start.
  const [view, setView] = useState<'changes' | 'text'>('changes')
  // Kept apart from `view`, so that the segmented control and the tabs, which share a section, can
  // be switched independently.
  const [tab, setTab] = useState<'installed' | 'registry'>('installed')
  // A plain string, unlike the two above, so the compiler doesn't check that it names one of the
  // options of the `QuickSelect`. `chat` is the first of its three values.
  const [api, setApi] = useState('chat')
  // Drives only the switch in the row with a text beside it. The two switches above that row show
  // on and off as constants.
  const [isOn, setIsOn] = useState(true)
  // Undefined while the context menu is closed; otherwise the point at which it opens. The second
  // row of the inline menu sets it from the click's `clientX` and `clientY`, which count from the
  // corner of the window and not of the page. Choosing an item or closing the menu sets it back to
  // undefined, which unmounts the menu. A click at the very corner, `{ x: 0, y: 0 }`, would still
  // open it, because the test is on the object and not on its numbers.
  const [menuAt, setMenuAt] = useState<{ x: number; y: number }>()
  // Asks for a dialog from the provider around this component, which is why the hook is called
  // here and not where the page is mounted. The red button opens the dialog in its `danger` look
  // and drops the answer, so confirming changes nothing.
  const confirm = useConfirm()
  // The menu section shows the same kind of menu twice: once as bare markup that is part of the
  // page, and once as the real `ContextMenu`, opened by a click on the second row of the first. In
  // the card, the index picks the sample: row 0 is switched on and has a Chinese description, row
  // 1 is off and has an English one, so both scripts can be compared in the cut-off text. The
  // names serve as React keys there and must stay distinct.
  return (
    <main className="specimen">
      <Section title="btn">
        <button
          type="button"
          className="btn primary"
          onClick={() => {
            // One click raises all three kinds, so that they can be seen together. They are marked
            // persistent, the success one included, to leave time for looking at them.
            showToast('success', '文件路径已复制', { persistent: true })
            showToast('loading', '正在导入 12 篇文档…', { persistent: true })
            showToast('error', '权限切换失败，请重试', { persistent: true })
          }}
        >
          保存
        </button>
        <button type="button" className="btn">
          取消
        </button>
        <button type="button" className="btn quiet">
          Skip
        </button>
        <button
          type="button"
          className="btn danger"
          onClick={() =>
            confirm({
              title: '开启完全授权',
              message:
                '开启后，当前 Agent 可访问系统中的任意目录。敏感系统配置文件和危险命令拦截仍然保留。确定继续吗？',
              confirmLabel: '开启完全授权',
              danger: true,
            })
          }
        >
          删除
        </button>
        <button type="button" className="btn" disabled>
          已保存
        </button>
        <button type="button" className="btn sm">
          <Icon icon={Plus} small />
          添加目录
        </button>
      </Section>
      <Section title="icon-btn">
        <IconButton icon={Search} label="搜索" />
        <IconButton icon={OpenFolderGlyph} label="打开" aria-pressed="true" />
        <IconButton icon={Mic} label="语音" disabled />
        <IconButton icon={Mic} label="识别中" isBusy />
        <IconButton icon={Copy} label="复制" small />
        <kbd>Ctrl+Shift+K</kbd>
      </Section>
      <Section title="segmented, tabs">
        <Segmented
          label="视图"
          options={[
            { value: 'changes', label: '修改记录' },
            { value: 'text', label: '原文' },
          ]}
          value={view}
          onChange={setView}
        />
        <Tabs
          label="Skill"
          options={[
            { value: 'installed', label: '已安装' },
            { value: 'registry', label: 'Registry' },
          ]}
          value={tab}
          onChange={setTab}
        />
      </Section>
      <Section title="field, input, select">
        <Field label="名称" required>
          <input className="input" defaultValue="Westbrook migration" />
        </Field>
        <Field label="API URL" error="地址要以 https:// 开头">
          <input className="input" defaultValue="models.example" />
        </Field>
        <QuickSelect
          className="boxed"
          ariaLabel="API"
          value={api}
          onChange={setApi}
          options={[
            { value: 'chat', label: 'Chat Completions' },
            { value: 'responses', label: 'Responses', description: '推荐' },
            { value: 'messages', label: 'Messages' },
          ]}
        />
      </Section>
      <Section title="switch, check">
        <Switch checked label="开" onChange={() => {}} />
        <Switch checked={false} label="关" onChange={() => {}} />
        <input type="checkbox" className="check" defaultChecked aria-label="选中" />
        <input type="checkbox" className="check" aria-label="未选" />
        <input type="radio" name="radio" className="check" defaultChecked aria-label="选中" />
        <input type="radio" name="radio" className="check" aria-label="未选" />
        <div className="row" style={{ padding: 0 }}>
          <span className="grow">任务完成时通知</span>
          <Switch checked={isOn} label="任务完成时通知" onChange={setIsOn} />
        </div>
      </Section>
      <Section title="badge, dot, spinner">
        <span className="badge">默认</span>
        <span className="badge accent">当前</span>
        <span className="badge success">运行中</span>
        <span className="badge warning">待确认</span>
        <span className="badge error">Failed</span>
        <span className="badge count">3</span>
        <span className="badge count alert">99+</span>
        <i className="dot" />
        <i className="spinner" />
      </Section>
      <Section title="notice">
        <Notice>修改在下一条消息生效。</Notice>
        <Notice kind="warning">Python was not found on this computer.</Notice>
        <Notice kind="error">
          无法连接服务器。<a href="#retry">重试</a>
        </Notice>
      </Section>
      <Section title="progress, skeleton, tip">
        <div className="progress">
          <i style={{ width: '62%' }} />
        </div>
        <div className="skeleton" style={{ maxWidth: '78%' }} />
        <div className="skeleton" style={{ maxWidth: '54%' }} />
        <div className="tip">项目目录{'  '}Ctrl+Shift+E</div>
      </Section>
      <Section title="empty">
        <Empty title="未绑定文件夹">
          选择绑定后，该文件夹作为专项项目工作区。
          <button type="button" className="btn">
            选择文件夹
          </button>
        </Empty>
      </Section>
      <Section title="card, row">
        <div className="card" style={{ padding: 4 }}>
          {['meeting-notes', 'invoice-check'].map((name, index) => (
            <div className="row two" key={name}>
              <Icon icon={SkillGlyph} />
              <div className="grow">
                <div className="truncate" style={{ color: 'var(--text)' }}>
                  {name}
                </div>
                <div className="meta truncate">
                  {index === 0 ? '把录音和照片整理成会议纪要' : 'Compare invoices with the order list'}
                </div>
              </div>
              <Switch checked={index === 0} label={name} onChange={() => {}} />
            </div>
          ))}
        </div>
      </Section>
      <Section title="menu">
        <div className="menu">
          <button type="button" className="row" aria-selected="true" role="option">
            <Icon icon={Pencil} small />
            重命名
          </button>
          <button type="button" className="row" onClick={({ clientX: x, clientY: y }) => setMenuAt({ x, y })}>
            <Icon icon={FolderInput} small />
            移动到分组
          </button>
          <button type="button" className="row" disabled>
            <Icon icon={Upload} small />
            导出
          </button>
          <hr />
          <button type="button" className="row danger">
            <Icon icon={Trash} small />
            删除分组
          </button>
        </div>
        {menuAt && (
          <ContextMenu {...menuAt} layerId="specimen" label="智能体" onClose={() => setMenuAt(undefined)}>
            <MenuItem icon={Pencil} shortcut="F2" onSelect={() => setMenuAt(undefined)}>
              重命名
            </MenuItem>
            <MenuItem icon={FolderInput} onSelect={() => setMenuAt(undefined)}>
              移动到分组
            </MenuItem>
            <hr />
            <MenuItem icon={Trash} danger onSelect={() => setMenuAt(undefined)}>
              删除分组
            </MenuItem>
          </ContextMenu>
        )}
      </Section>
      <Section title="table">
        <table className="table">
          <thead>
            <tr>
              <th>模型</th>
              <th className="r">输入</th>
              <th className="r">输出</th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <td>korvane-large</td>
              <td className="r">1,284,090</td>
              <td className="r">96,412</td>
            </tr>
            <tr>
              <td>本地测试-7b</td>
              <td className="r">40,118</td>
              <td className="r">8,077</td>
            </tr>
          </tbody>
        </table>
      </Section>
    </main>
  )
}

// The nesting carries the contexts: the dialogs and the specimen lie inside `ShortcutProvider`,
// without which the shortcut hooks throw, and `Specimen` lies inside `ConfirmProvider` because it
// calls `useConfirm`. The toast host stands beside the specimen, since `showToast` is a plain
// function that is called without a hook; without a host on the page there would be no place for
// its messages. The page must have an element with the id `root`: the cast only quiets the
// compiler, and React throws when it is given null.
createRoot(document.getElementById('root') as HTMLElement).render(
  <ShortcutProvider runtime="desktop">
    <ConfirmProvider>
      <Specimen />
      <GlobalToastHost />
    </ConfirmProvider>
  </ShortcutProvider>,
)
