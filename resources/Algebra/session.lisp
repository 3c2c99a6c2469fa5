; Maxima's own language, for notebooks that are written in it. It reads a request, a list, and answers it with lists, each
; with the character 2 and the key behind it. All that is printed goes elsewhere, with the character 1 and the key at the place
; of each answer.
;
;   (Input N "x^2; y;")   evaluates statements, the first as input N. Each is answered by (Result N TREE DIGITS), (Text N "code"),
;                         (Nothing N), (Picture N "/tmp/mine-1.pdf") or (Failed N "why"), all of them by (Done)
;   (Answer "positive")   to a (Question "text"), or (Stop)
;   (Do "x: 5")           without an answer
;   (Values "x" ...) (Names "plo") (Defined) (Functions "f" ...) (Formula "x^2")    the same with what was wanted
;   (Folder "/home/me/")  where files are looked for and written
;   (Pictures "/tmp/mine") how the names of plots begin
;   (Key "4f0c")          which no text knows that is printed
;
; To try it: printf ':lisp (progn (load "session.lisp") (serve-session) ($quit))\n(|Input| 1 "diff(sin(x)/x, x)")\n' | maxima --very-quiet
(in-package :maxima)

; The kernel has descriptors of its own for these. What maxima starts shares the standard ones, and writes between any two characters.
(defun open-output (name) (or (ignore-errors (open name :direction :output :if-exists :append)) *standard-output*))
(defvar *requests*) (defvar *answers*) (defvar *answer-places*)
; Not while this is loaded: whoever tries it by hand has the file itself open there.
(defun open-streams ()
  (setq *requests* (or (ignore-errors (open "/dev/fd/3")) *standard-input*)
        *answers* (open-output "/dev/fd/4")
        *answer-places* (open-output "/dev/stdout")))
(defvar *key* "")
(defun write-mark (code stream) (write-string (concatenate 'string (string (code-char code)) *key*) stream) (finish-output stream))
(defun begin-answer () (finish-output *terminal-io*) (finish-output *standard-output*) (write-mark 1 *answer-places*))
(defun end-answer () (write-mark 2 *answers*))

; Trees, as the kernel reads them.

(defun quoted (text mark)
  (with-output-to-string (quoted)
    (write-char mark quoted)
    (loop for c across text do (when (or (char= c mark) (char= c #\\)) (write-char #\\ quoted)) (write-char c quoted))
    (write-char mark quoted)))
(defun write-quoted (text mark) (princ (quoted text mark) *answers*))
(defvar *is-running* nil "Whether the user can stop it here.")
(defun answer-with (head &rest parts)
  (let ((*is-running* nil))
    (begin-answer)
    (format *answers* "(|~a|" head)
    (dolist (part parts)
      (write-char #\space *answers*)
      (cond ((stringp part) (write-quoted part #\")) ((functionp part) (funcall part)) (t (format *answers* "~d" part))))
    (write-char #\) *answers*)
    (end-answer)))
; However many they are: Lisp hands 64 arguments to a function, and no more.
(defun answer-with-texts (head texts)
  (answer-with head (lambda () (dolist (text texts) (write-quoted text #\") (write-char #\space *answers*)))))

(defun name-of (symbol) (coerce (print-invert-case (stripdollar (or (get symbol 'reversealias) symbol))) 'string))
; Names of maxima stand apart from those that mean something to the kernel: e is no number there, and E neither.
(defun kernel-name (name) (quoted (concatenate 'string "Maxima`" name) #\|))
; Long results hold few names, thousands of times. A name can be any text, and would be code in the next input without maxima's
; marks for what is no letter.
(defun kernel-name-of (symbol)
  (or (get symbol 'kernel-name)
      (setf (get symbol 'kernel-name) (kernel-name (coerce (slash (coerce (name-of symbol) 'list)) 'string)))))
(defun write-call (head parts)
  (write-char #\( *answers*)
  (if (functionp head) (funcall head) (princ head *answers*))
  (dolist (part parts) (write-char #\space *answers*) (write-formula part))
  (write-char #\) *answers*))

; Those with many digits keep maxima's mark for them, 3.14b0, by which the next input knows them again.
(defun is-long-number (x) (and (consp x) (eq (caar x) 'bigfloat)))
(defun write-long-number (number)
  (let* ((text (coerce (mstring number) 'string)) (is-negative (char= (char text 0) #\-)))
    (format *answers* "~:[~a~;(|Times| -1 ~a)~]" is-negative (kernel-name (string-left-trim "-" text)))))

(defparameter *operators*
  '((mequal "=") (mnotequal "#") (mgreaterp ">") (mlessp "<") (mgeqp ">=") (mleqp "<=") (mand "and") (mor "or") (mnot "not")
    (mnctimes ".") (mdefine ":=") (mlist "[") ($set "{") (marrow "->")))
(defparameter *own-heads*
  '((mplus "|Plus|") (mtimes "|Times|") (mexpt "|Power|") (|$⋅| "|Times|") (|$×| "|Times|") (|$↑| "|Power|") (mfactorial "|Factorial|") (%sqrt "|Sqrt|")))
; What is a program, and shows as one.
(defparameter *code* '(mncexpt msetq mcond %mcond mdo mdoin mprog mprogn lambda mquote mdefmacro mlabel mtext mlabox mbox))

; (x-1)(x+1) calls x-1 as a function.
(defun calls-value (operator parts) (and (eq operator 'mqapply) (consp (car parts)) (assoc (caaar parts) *own-heads*)))

(defun write-formula (x)
  (cond ((integerp x) (princ x *answers*))
        ((stringp x) (write-quoted x #\"))
        ((symbolp x) (princ (cond ((eq x t) "|Maxima`true|") (x (kernel-name-of x)) (t "|Maxima`false|")) *answers*))
        ((and (floatp x) (<= (abs x) most-positive-double-float)) (format *answers* "~,,,,,,'eE" x))
        ((is-long-number x) (write-long-number x))
        ((atom x) (throw 'code nil)) ; a stream, an array, what is no number
        (t (write-compound (caar x) (cdr x) (cdar x)))))

(defun write-compound (operator parts marks)
  (let ((sign (assoc operator *operators*)) (own (assoc operator *own-heads*)))
    (cond ((member operator *code*) (throw 'code nil))
          ((member 'array marks) (write-call "|Maxima`@|" (if (eq operator 'mqapply) parts (cons operator parts)))) ; a[1], a[1][2]
          ((and (member operator '(mplus mtimes)) (null (cdr parts))) (write-formula (car parts))) ; the only term of a series
          (own (write-call (cadr own) parts))
          (sign (write-call (kernel-name (cadr sign)) parts))
          ((eq operator 'mminus) (if (integerp (car parts)) (write-formula (- (car parts))) (write-call "|Times|" (cons -1 parts))))
          ((member operator '(mquotient rat |$÷|))
           (format *answers* "(|Times| ") (write-formula (car parts)) (format *answers* " (|Power| ") (write-formula (cadr parts)) (format *answers* " -1))"))
          ((eq operator 'mqapply) ; li[2](x); f(x)(y) would be a product
           (if (and (consp (car parts)) (member 'array (caar parts)))
               (write-call (lambda () (write-formula (car parts))) (cdr parts))
               (throw 'code nil)))
          ((or (not (symbolp operator)) (get operator 'op)) (throw 'code nil)) ; the user's own signs, as in a @@ b
          ((member operator '(%derivative %integrate %sum %product %limit %at))
           (write-call (kernel-name (concatenate 'string "'" (if (eq operator '%derivative) "diff" (name-of operator)))) parts))
          (t (write-call (kernel-name-of operator) parts)))))

; What maxima says in words, among which formulas stand.
(defun text-of-parts (parts between)
  (with-output-to-string (text)
    (loop for (part . others) on parts
          do (princ (cond ((stringp part) part) ((symbolp part) (name-of part)) (t (coerce (mstring part) 'string))) text)
             (when others (princ between text)))))
(defun is-said (value) (and (consp value) (eq (caar value) 'mtext)))
(defun code-text (value)
  (cond ((and (atom value) (not (symbolp value))) (princ-to-string value))
        ((is-said value) (text-of-parts (cdr value) ""))
        (t (coerce (mstring value) 'string))))

; The text of the tree; nil for code.
(defun formula-text (value)
  (catch 'code
    (with-output-to-string (text) (let ((*answers* text)) (write-formula (nformat-all value))))))

; Values for controls, which know numbers, texts, lists, and what is true.
(defun write-value (value)
  (cond ((eq value t) (format *answers* "|True|"))
        ((null value) (format *answers* "|False|"))
        ((or (is-long-number value) (and (consp value) (eq (caar value) 'rat))) (write-formula ($float value)))
        ((and (consp value) (eq (caar value) 'mlist))
         (format *answers* "(|List|") (dolist (part (cdr value)) (write-char #\space *answers*) (write-value part)) (write-char #\) *answers*))
        (t (let ((text (formula-text value))) (if text (princ text *answers*) (write-quoted (code-text value) #\"))))))

; In formulas of two dimensions a product of matrices is the product of matrices, and A to the -1 the inverse. Their texts
; have signs of their own for that, which are written as others are.

(defun is-array (value) (and (consp value) (member (caar value) '(mlist $matrix))))
(defun |$⋅| (a b) (if (and (is-array a) (is-array b)) (ncmul2 a b) (mul a b)))
(defun |$↑| (base exponent)
  (cond (($matrixp base) (simplifya (list '(mncexpt) base exponent) nil))
        ((and (is-array base) (eql exponent 2)) (ncmul2 base base))
        (t (power base exponent))))
(defun |$×| (a b)
  (if (and ($listp a) ($listp b) (= (length a) (length b) 4))
      (destructuring-bind ((a1 a2 a3) (b1 b2 b3)) (list (cdr a) (cdr b))
        (list '(mlist simp) (sub (mul a2 b3) (mul a3 b2)) (sub (mul a3 b1) (mul a1 b3)) (sub (mul a1 b2) (mul a2 b1))))
      (|$⋅| a b)))
(defun $in_bars (x)
  (cond (($matrixp x) (if (cddadr x) (mfuncall '$determinant x) ($in_bars (cons '(mlist) (mapcar 'cadr (cdr x))))))
        (($listp x) (power (addn (mapcar (lambda (part) (power (if (among '$%i part) (mfuncall '$cabs part) part) 2)) (cdr x)) nil) '((rat simp) 1 2)))
        (t (mfuncall '$abs x))))
; f'(3), and dy/dx. That of a letter without a value, also of x[1], is the derivative of an unknown function. In f(t) := x t,
; x is another letter.
(defun $derivative_at (f x n)
  (let* ((own (cadadr (mget f 'mexpr))) (letter (if (and own (symbolp own)) own '$x))
         (derivative (mfuncall '$diff (mfuncall f letter) letter n)))
    (if (and (symbolp x) (not (mfuncall '$constantp x))) (maxima-substitute x letter derivative) (mfuncall '$at derivative (list '(mequal) letter x)))))
(defun letter-of (x) (cond ((symbolp x) x) ((and (consp x) (member 'array (cdar x)) (symbolp (caar x))) (caar x))))
(defun $derivative_of (y x n)
  (cond ((and (symbolp y) (is-called y)) ($derivative_at y x n))
        ((and (letter-of y) (not (alike1 y x)) (null (mget (letter-of y) 'depends))) (list '(%derivative simp) y x n))
        (t (mfuncall '$diff y x n))))
(defun |$÷| (a b) (|$⋅| a (|$↑| b -1)))
(defun $cross_product (a b) (|$×| a b))
; Who forgets everything by kill(all) still has them.
(defun know-signs ()
  (unless (get '|$⋅| 'led)
    (loop for (sign own other left right) in '(("⋅" |$⋅| mtimes 120 120) ("×" |$×| mtimes 120 120) ("÷" |$÷| mquotient 120 120) ("↑" |$↑| mexpt 140 139))
          do (mfuncall '$infix sign left right)
             (dolist (property '(grind lbp rbp)) (let ((value (get other property))) (when value (setf (get own property) value)))))))

; A name without an ending means a package. Files beside the notebook can have the same names, whoever has put them there, and
; are looked for afterwards. What maxima loads of its own asks for other files, in many ways, and stands among them meanwhile.
(defvar *folder* (namestring (truename "./")))
(defun stand-in (folder) #+gcl (si::chdir folder) (setq *default-pathname-defaults* (pathname folder) *folder* folder))
; Files of code may evaluate something while they are read. Those of data are read in the same way, and may not. What stands
; behind '' is evaluated by whoever reads it in maxima's language: the user's inputs do that, and files of code.
(defvar *loads-code* nil)
(defvar *reads-input* nil)
(defun refuse-code () (merror "Data can't hold code."))
(dolist (sign '(#\. #\,))
  (let ((evaluate (get-dispatch-macro-character #\# sign)))
    (when evaluate
      (set-dispatch-macro-character #\# sign
        (lambda (stream character number)
          (if *loads-code* (funcall evaluate stream character number) (refuse-code)))))))
(let ((read-formula (get-dispatch-macro-character #\# #\$)))
  (set-dispatch-macro-character #\# #\$
    (lambda (stream character number)
      (let ((*reads-input* *loads-code*)) (funcall read-formula stream character number)))))
(let ((read-value (get '|$''| 'nud)))
  (setf (get '|$''| 'nud)
        (lambda (operator) (if *reads-input* (funcall read-value operator) (refuse-code)))))
; A name such as |cat would start a program, as maxima starts gnuplot. Those that data bring are of files beside the notebook.
(defun name-of-file (name) (if (and (stringp name) (eql (position #\| name) 0)) (concatenate 'string *folder* name) name))
#+gcl (let ((open-file #'open) (start #'start-gnuplot-process))
  (defun start-gnuplot-process (path) (let ((*loads-code* t)) (funcall start path)))
  (handler-bind ((warning #'muffle-warning)) ; that Lisp has one
    (defun open (name &rest options) (apply open-file (if *loads-code* name (name-of-file name)) options))))
; What a package defines, changed each time that it is loaded.
(defun guard (name change)
  (let ((defined (and (fboundp name) (symbol-function name))))
    (unless (eq defined (get name 'guarded))
      (setf (symbol-function name) (setf (get name 'guarded) (funcall change defined))))))
(defmacro among-packages (&body body)
  `(let ((before *folder*) (*loads-code* t))
     (stand-in (concatenate 'string *maxima-sharedir* "/"))
     (unwind-protect (progn ,@body) (stand-in before) (guard-packages))))
(defun is-package (file) (eql (search *maxima-sharedir* file) 0))
(let ((search #'$file_search) (load #'$load))
  (defun $file_search (name &optional paths)
    (or (and (not (find #\. (string name))) (among-packages (funcall search name paths))) (funcall search name paths)))
  (defun $load (name)
    (let ((file ($file_search1 name '((mlist) $file_search_maxima $file_search_lisp))))
      (if (is-package file) (among-packages (funcall load file)) (let ((*loads-code* t)) (funcall load file))))))
; Maxima takes whatever is called otherwise for Lisp. People call load for their data, too. translate_file writes name.LISP.
(let ((load #'loadfile) (compiled (pathname-type (compile-file-pathname "a.lisp"))))
  (defun loadfile (file &rest options)
    (when (and (eq ($file_type (string-downcase (namestring file))) '$object) (not (equal (pathname-type file) compiled)))
      (merror "~a is no program, whose name would end in .mac or .lisp. read_matrix reads tables." file))
    (apply load file options)))
; So are functions that nobody has loaded, as eigenvalues, and examples.
(dolist (name '(load-function aload $aload_mac))
  (let ((load (symbol-function name)))
    (setf (symbol-function name) (lambda (&rest given) (among-packages (apply load given))))))
(let ((example (get '$example 'mfexpr*)))
  (setf (get '$example 'mfexpr*) (lambda (call) (among-packages (funcall example call)))))
; The compiler loads settings from where it stands. Others may compile the same package now, and would write into the same
; files: each has its own, and what is there under the package's name is whole.
#+gcl (let ((compile #'compiler::compile-file1))
  (defun compiler::compile-file1 (file &rest options)
    (let* ((file (merge-pathnames file))
           (wanted (getf options :output-file))
           (own (and wanted (make-pathname :name (concatenate 'string (pathname-name wanted) "-" *key*) :defaults wanted))))
      (among-packages
        (cond ((null own) (apply compile file options))
              ((apply compile file :output-file own options) (rename-file own wanted) wanted))))))

; Plots become files, one for each statement, which the kernel shows.
(defvar *pictures* nil "How their names begin.")
(defvar *picture* nil)
(defvar *user-gr-default-options* nil)
(defvar *draw-options* nil "What draw is told for them, before all that the user sets.")
(defparameter *draw-sizes* '(((mequal) $dimensions ((mlist) 1720 1290)) ((mequal) $font "sans") ((mequal) $font_size 18)) "As plot2d has them.")
(defun name-picture (label)
  (let* ((name (format nil "~a-~d" *pictures* label))
         (others (remove-if (lambda (option) (member option *draw-options*)) *user-gr-default-options*)))
    (setq *picture* (concatenate 'string name ".pdf")
          *draw-options* (list* '((mequal) $terminal $pdfcairo) (list '(mequal) '$file_name name) *draw-sizes*)
          *user-gr-default-options* (append *draw-options* others))
    (mset '$maxima_tempdir (subseq name 0 (position #\/ name :from-end t))))) ; where it leaves what it tells gnuplot
; What would show in a window becomes a picture. Files that the user names stand beside the notebook.
(let ((terminal-and-file #'gnuplot-terminal-and-file))
  (defun gnuplot-terminal-and-file (options)
    (let ((options (copy-list options)))
      (dolist (kind '(:svg_file :png_file :pdf_file :ps_file :gnuplot_out_file))
        (let ((name (getf options kind)))
          (when (and name (not (find (char name 0) "/~"))) (setf (getf options kind) (concatenate 'string *folder* name)))))
      (let ((chosen (funcall terminal-and-file options)))
        (if (cadr chosen) chosen (funcall terminal-and-file (list* :pdf_file *picture* options)))))))
; Gnuplot may still be drawing it, and prints the character 3 and its name when that is done. What draw has started has ended by then.
(defun mark-end-of-drawing ()
  (if *gnuplot-stream*
      (send-gnuplot-command (format nil "set print~%print \"\\003~a\"" *picture*))
      (format t "~a~a~%" (code-char 3) *picture*)))
(defun is-picture (value)
  (and *pictures* (or (probe-file *picture*) (and ($listp value) (equal (car (last value)) *picture*)))))

; Gnuplot gets texts among its commands. Whoever has written them could end them there, and what follows would run. Those of plot2d
; and its kin stand in "", where a line's end does that, and where all in backquotes runs. What the user tells gnuplot comes before.
(defun is-control (character) (char< character #\space))
(defmethod plot-shipout :before ((plot gnuplot-plot) options &optional file)
  (declare (ignore options file))
  (let* ((commands (slot-value plot 'data)) (at (search "set zero" commands)))
    (loop while (setq at (position #\" commands :start (or at 0)))
          do (loop for c = (char commands (incf at)) until (char= c #\")
                   do (cond ((char= c #\\) (incf at))
                            ((char= c #\`) (setf (char commands at) #\'))
                            ((is-control c) (setf (char commands at) #\space))))
             (incf at))))
; Those of draw stand in '', and get the apostrophes of print.
(defun text-for-draw (value)
  (cond ((stringp value)
         (with-output-to-string (text)
           (loop for c across value do (princ (cond ((char= c #\') "’") ((char= c #\`) "‘") ((is-control c) " ") (t c)) text))))
        ((symbolp value)
         (let ((name (text-for-draw (symbol-name value)))) (if (string= name (symbol-name value)) value (intern name :maxima))))
        ((consp value) (mapcar 'text-for-draw value))
        (t value)))
(defvar *gr-options*)
; Files that the user wants of it have its own size, unless he sets one.
(defun forget-draw-sizes (set-option)
  (loop for ((nil option size) usual) in (mapcar 'list *draw-sizes* '(((mlist) 600 500) "" 10))
        do (when (equal (gethash option *gr-options*) (if (consp size) (cdr size) size)) (funcall set-option option usual))))
; Texts that parse_string reads are data, too.
(defun guard-packages ()
  (guard 'update-gr-option
    (lambda (set-option)
      (lambda (option value)
        (when (eq option '$terminal) (forget-draw-sizes set-option))
        (funcall set-option option
                 (case option ($user_preamble value) ($file_name (name-of-file (text-for-draw value))) (t (text-for-draw value)))))))
  (guard '$parse_string (lambda (parse) (lambda (text) (let ((*reads-input* nil)) (funcall parse text))))))
(guard-packages) ; when the user's settings have loaded them, and otherwise among the packages

; Statements.

(defvar *label* 0)
#+gcl (defun si::terminal-interrupt (correctable) (declare (ignore correctable)) (when *is-running* (throw 'stopped 'stopped)))

(defun skip-comment (stream)
  (read-char stream)
  (loop for last = #\space then c for c = (read-char stream nil nil)
        until (or (null c) (and (char= last #\*) (char= c #\/)))
        do (when (and (char= last #\/) (char= c #\*)) (skip-comment stream) (setq c #\space))))
(defun skip-blanks (stream)
  (loop
    (let ((c (read-char stream nil nil)))
      (cond ((null c) (return))
            ((and (char= c #\/) (eql (peek-char nil stream nil nil) #\*)) (skip-comment stream))
            ((not (member c '(#\space #\tab #\newline #\return #\; #\$))) (unread-char c stream) (return))))))
; Commands of the debugger, such as :lisp, and questions for help, ? topic, take the rest of their line.
(defun next-statement (stream)
  (know-signs)
  (skip-blanks stream)
  (case (peek-char nil stream nil nil)
    ((nil) nil)
    (#\: `((nodisplay) nil ((debugger-command) ,(read-line stream nil ""))))
    (#\? (dbm-read stream))
    (t (mread stream nil))))
(setf (get 'debugger-command 'mfexpr*)
      (lambda (call)
        (let ((command (dbm-read (make-string-input-stream (cadr call)))))
          (break-call (car command) (cdr command) 'break-command)
          $%)))

(defun statement-in (text) (caddr (next-statement (make-string-input-stream (concatenate 'string text ";")))))
(defmacro silently (&body body) `(let ((*standard-output* (make-broadcast-stream))) ,@body))

(defun error-text () (string-trim '(#\space #\newline) (with-output-to-string (*standard-output*) ($errormsg))))

(defun value-of (form) (let (($errormsg nil)) (meval* form)))

; A Greek letter looks like a factor, where it begins a name.
(defun symbols-in (form) (if (atom form) (and form (symbolp form) (list form)) (append (symbols-in (car form)) (symbols-in (cdr form)))))
(defun remark-on-names (form)
  (let ((symbols (remove-duplicates (symbols-in form))))
    (dolist (symbol symbols)
      (let ((name (symbol-name symbol)))
        (when (and (> (length name) 3) (<= #xce (char-code (char name 1)) #xcf))
          (let ((rest (find-symbol (concatenate 'string "$" (subseq name 3)) :maxima)) (written (name-of symbol)))
            (when (and rest (or (member rest symbols) (boundp rest)))
              (answer-with "Remark" (format nil "~a is a name of its own. The product is ~a*~a." written (subseq written 0 2) (subseq written 2))))))))))

; What ''r has brought into an input is no formula that somebody typed, and can be a series, which is made otherwise inside.
(defun is-value (form) (and (consp form) (consp (car form)) (member 'simp (cdar form))))
(defun remark-on-calls (form)
  (when (and (consp form) (not (is-value form)))
    (when (and (consp (car form)) (calls-value (caar form) (cdr form)) (null (cdddr form)))
      (destructuring-bind (called given) (mapcar 'code-text (cdr form))
        (answer-with "Remark" (format nil "This calls ~a as a function. The product is (~a)*(~a)." called called given))))
    (mapc 'remark-on-calls (cdr form))))

; Out[7] and In[7] are what the labels have. A product of what was typed in lines with a formula is one of formulas.
(defun is-formula (form) (and (consp form) (consp (car form)) (member (caar form) '(|$⋅| |$×| |$÷| |$↑|))))
(defun product-as-meant (factors)
  (let ((product (car factors)))
    (loop for (left right) on factors while right
          do (setq product (cond ((or (is-formula left) (is-formula right)) (list '(|$⋅|) product right))
                                 ((and (consp product) (eq (caar product) 'mtimes)) (append product (list right)))
                                 (t (list '(mtimes) product right)))))
    product))
(defun as-meant (form)
  (cond ((or (atom form) (is-value form)) form)
        ((not (consp (car form))) (cons (as-meant (car form)) (as-meant (cdr form))))
        ((and (member (caar form) '(|$Out| |$In|)) (member 'array (cdar form)) (integerp (cadr form)))
         (intern (format nil "$%~a~d" (if (eq (caar form) '|$In|) "I" "O") (cadr form)) :maxima))
        ((eq (caar form) 'mtimes) (product-as-meant (mapcar 'as-meant (cdr form))))
        (t (cons (car form) (mapcar 'as-meant (cdr form))))))

(defun answer-statement (statement)
  (remark-on-names (caddr statement))
  (remark-on-calls (caddr statement))
  (when *pictures* (name-picture *label*))
  (let* ((shows (eq (caar statement) 'displayinput)) (form (as-meant (caddr statement))) (label *label*) (value nil))
    (setq $linenum label)
    (set (makelabel $inchar) form)
    (setq $__ form value (value-of form) $% value $_ form)
    (setq $linenum label)
    (set (makelabel $outchar) value)
    (let ((text (and shows (formula-text value))))
      (cond ((is-picture value) (answer-with "Picture" label *picture*) (mark-end-of-drawing))
            ((not shows) (answer-with "Nothing" label))
            (text (answer-with "Result" label (lambda () (princ text *answers*)) $fpprintprec))
            (t (answer-with "Text" label (code-text value)))))))

; What went wrong while that was done: nil for nothing, stopped, or a text.
(defun fault-in (work)
  (let* ((errcatch (cons bindlist loclist)) (reason 'failed) (*is-running* t)
         (thrown (catch 'stopped
                   (catch 'macsyma-quit
                     (handler-case (progn (funcall work) (setq reason nil))
                       (maxima-$error () (setq reason (error-text)))
                       (error (condition) (setq reason (princ-to-string condition))))))))
    (declare (special errcatch))
    (when reason (errlfun1 errcatch))
    (if (eq thrown 'stopped) thrown reason)))

(defun answer-fault (fault)
  (if (eq fault 'stopped)
      (answer-with "Stopped" *label*)
      (answer-with "Failed" *label* (if (stringp fault) fault "The text above says why."))))

; Behind the first line maxima repeats the code.
(defun first-line (said)
  (let ((text (string-left-trim '(#\newline #\space) said))) (subseq text 0 (position #\newline text))))

; Of one that can't be read, the rest can't either.
(defun answer-input (label text)
  (let ((stream (make-string-input-stream (concatenate 'string text (string #\newline) ";"))) (statement t) (fault nil) (*reads-input* t))
    (setq *label* label)
    (loop
      (let* ((said (make-string-output-stream))
             (syntax (let ((*standard-output* said)) (fault-in (lambda () (setq statement (next-statement stream)))))))
        (when (and (null syntax) (null statement)) (return))
        (setq fault (cond ((null syntax) (fault-in (lambda () (answer-statement statement))))
                          ((eq syntax 'failed) (first-line (get-output-stream-string said)))
                          (t syntax)))
        (when fault (answer-fault fault))
        (incf *label*)
        (when fault (return))))
    (setq $linenum *label*)
    (answer-with "Done")))

(defun read-request ()
  (let ((*package* (find-package :keyword)) (*is-running* nil)) (read *requests* nil '(:|End|))))

(defun typed-line (question)
  (answer-with "Question" question)
  (let ((request (read-request)))
    (if (eq (car request) :|Answer|) (cadr request) (throw 'stopped 'stopped))))
(defun user-answer (question)
  (loop
    (let ((answer (typed-line question)) (statement nil))
      (catch 'macsyma-quit (silently (setq statement (list (statement-in answer)))))
      (when (car statement) (return (car statement))))))
(defun retrieve (message flag &optional print)
  (declare (ignore flag print))
  (user-answer (text-of-parts (if (is-said message) (cdr message) (list message)) "")))
(defun $readonly (&rest parts) (user-answer (text-of-parts parts " ")))
; Breaks and the debugger read statements from where nobody types. The first say nothing of the error that led there.
(defun is-typed (stream) (member stream (list *standard-input* *terminal-io* *query-io* *debug-io*)))
(let ((read-statement #'mread) (read-command #'dbm-read) (debug #'break-dbm-loop))
  (defun mread (&optional (stream *standard-input*) eof)
    (if (is-typed stream)
        (list '(displayinput) nil (user-answer "Maxima stands at a break. Type an expression, or exit to go on."))
        (funcall read-statement stream eof)))
  (defun dbm-read (&optional (stream *standard-input*) (is-error-at-end t) end repeats)
    (if (is-typed stream)
        (funcall read-command
                 (make-string-input-stream (format nil "~a;~%" (typed-line "Maxima's debugger waits. Type an expression, :help, or :top to leave it."))))
        (funcall read-command stream is-error-at-end end repeats)))
  (defun break-dbm-loop (at)
    (unless at (format *debug-io* "~a~%" (error-text)))
    (funcall debug at)))
; Nobody has to say that a demonstration goes on.
(defun $demo (name) (mfuncall '$batch (or ($file_search name $file_search_demo) name)))
; Which of the topics that describe has found. Maxima would wait for a line that nobody can type.
(defun cl-info::parse-user-choice (count)
  (let ((answer (user-answer "Which of these? Type its number, all or none.")))
    (cond ((eq answer '$all) '(cl-info::all))
          ((and (integerp answer) (< -1 answer count)) (list 'cl-info::noop answer))
          (t '(cl-info::none)))))

(defun completions (start)
  (let ((names nil))
    (dolist (name (cdr (mfuncall '$apropos start)) (sort (remove-duplicates names :test 'string=) 'string<))
      (let ((text (name-of name)))
        (when (and (>= (length text) (length start)) (string= start text :end2 (length start)) (every (lambda (c) (or (alphanumericp c) (find c "_%"))) text)) (push text names))))))

; Nil for what maxima keeps for itself, such as do.
(defun symbol-in (name)
  (let ((read nil)) (fault-in (lambda () (silently (setq read (statement-in name))))) (and (symbolp read) read)))
(defun is-called (symbol)
  (or (fboundp symbol) (mfboundp symbol) (get symbol 'autoload) (get symbol 'mfexpr*) (get symbol 'noun) (mget symbol 'mexpr)))
(defun is-function (name &aux (symbol (symbol-in name))) (and symbol (is-called symbol)))

(defun answer-request (request)
  (let ((given (cdr request)))
    (case (car request)
      (:|Input| (answer-input (car given) (cadr given)))
      (:|Do| (fault-in (lambda () (silently (value-of (statement-in (car given)))))))
      (:|Values|
       (answer-with "Values"
                    (lambda ()
                      (dolist (name given)
                        (let ((symbol (symbol-in name)))
                          (if (and symbol (boundp symbol)) (write-value (symbol-value symbol)) (write-quoted "None" #\|))
                          (write-char #\space *answers*))))))
      (:|Formula|
       (let ((formula nil))
         (fault-in (lambda () (silently (setq formula (formula-text (statement-in (car given)))))))
         (if formula (answer-with "Formula" (lambda () (princ formula *answers*))) (answer-with "Formula"))))
      (:|Names| (answer-with-texts "Names" (completions (car given))))
      (:|Functions| (answer-with-texts "Functions" (remove-if-not 'is-function given)))
      (:|Defined|
       (answer-with-texts "Defined" (mapcar 'name-of (append (cdr $values) (mapcar 'caar (cdr $functions)) (cdr $arrays)))))
      (:|Folder| (stand-in (car given)))
      (:|Pictures| (setq *pictures* (car given)))
      (:|Key| (setq *key* (car given))))))

(defun serve-session ()
  (open-streams)
  #+gcl (setq compiler::*suppress-compiler-notes* t compiler::*suppress-compiler-warnings* t)
  (setq $display2d nil $ratprint nil $linel 100000)
  (loop
    (let ((request (read-request)))
      (when (eq (car request) :|End|) (return))
      (let ((fault (fault-in (lambda () (answer-request request)))))
        (when fault
          (answer-fault fault)
          (when (eq (car request) :|Input|) (answer-with "Done")))))))
