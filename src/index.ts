// Entry of the interface.

const root = document.getElementById('root');
if (root) root.textContent = 'Vima ABA 3.0';
