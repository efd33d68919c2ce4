import { EventEmitter } from 'node:events';
import type { MenuItem as ElectronMenuItem, Input, MenuItemConstructorOptions } from 'electron';
import { type BrowserWindow, windowList } from '../../windows/browser-window.ts';
import { matchesAccelerator } from './accelerator.ts';
import { menuRoles } from './menu-roles.ts';

type ClickListener = NonNullable<MenuItemConstructorOptions['click']>;

export class MenuItem {
  readonly id: string;
  readonly type: NonNullable<MenuItemConstructorOptions['type']>;
  readonly role: ElectronMenuItem['role'];
  readonly accelerator: string | null;
  readonly submenu: Menu | undefined;
  label: string;
  enabled: boolean;
  visible: boolean;
  checked: boolean;
  readonly #onClick: ClickListener | undefined;

  constructor({ submenu, role, click, ...options }: MenuItemConstructorOptions) {
    this.id = options.id ?? '';
    this.type = options.type ?? (submenu ? 'submenu' : 'normal');
    this.role = role as ElectronMenuItem['role'];
    this.accelerator = options.accelerator ?? (role && menuRoles[role]?.accelerator) ?? null;
    this.submenu = Array.isArray(submenu) ? Menu.buildFromTemplate(submenu) : (submenu as Menu | undefined);
    this.label = options.label ?? role ?? '';
    this.enabled = options.enabled ?? true;
    this.visible = options.visible ?? true;
    this.checked = options.checked ?? false;
    this.#onClick = click;
  }

  click(): void {
    const window: BrowserWindow | null = windowList.focused;
    if (this.type === 'checkbox') this.checked = !this.checked;
    if (this.#onClick) {
      this.#onClick(this as never, (window ?? undefined) as never, {} as never);
      return;
    }
    const role = this.role && menuRoles[this.role];
    role?.runWithoutWindow?.();
    if (window) role?.run?.(window);
  }
}

export class Menu extends EventEmitter {
  static #applicationMenu: Menu | null = null;

  static buildFromTemplate(template: readonly (MenuItemConstructorOptions | MenuItem)[]): Menu {
    const menu = new Menu();
    for (const item of template) menu.append(item instanceof MenuItem ? item : new MenuItem(item));
    return menu;
  }

  static setApplicationMenu(menu: Menu | null): void {
    Menu.#applicationMenu = menu;
  }

  static getApplicationMenu(): Menu | null {
    return Menu.#applicationMenu;
  }

  readonly items: MenuItem[] = [];

  append(item: MenuItem): void {
    this.items.push(item);
  }

  getMenuItemById(id: string): MenuItem | null {
    return this.#allItems().find((item) => item.id === id) ?? null;
  }

  /** Nothing draws context menus. */
  popup(): void {
    this.emit('menu-will-show', {});
  }

  /** Clicks the item whose keys these are. */
  press(input: Input): void {
    this.#allItems()
      .find(({ enabled, accelerator }) => enabled && accelerator && matchesAccelerator(accelerator, input))
      ?.click();
  }

  #allItems(): MenuItem[] {
    return this.items.flatMap((item) => [item, ...(item.submenu ? item.submenu.#allItems() : [])]);
  }
}
