; The other side of the kernel's algebra. It reads a request a line and answers a line:
;
;   (TREE ASSUMPTIONS)           decimals with more digits than a double has are (Real WHOLE POWER DIGITS): WHOLE 10^POWER
;
;   (Value TREE MESSAGE...)      each tells something worth knowing about the value
;   (Question ASSUMPTION...)     one of them has to be among the assumptions of the next request
;   (Message TAG ARGUMENT...)    why there is no value
;
; Trees are the kernel's expressions, in its own names: (Plus (Power x 2) 1). To try it:
;
;   printf ':lisp (progn (load "engine.lisp") (serve))\n((D (Sin x) x) ())\n' | maxima --very-quiet
(in-package :maxima)

; Names keep their letters as they are. Those that the engine knows are shared with the kernel's trees; all others
; live apart, so that a variable T is nothing to Lisp.
(defpackage :names (:use))
(defvar *tree-readtable* (copy-readtable nil))
(setf (readtable-case *tree-readtable*) :preserve)
(set-macro-character #\# (lambda (stream char) (declare (ignore stream char)) (error "No number sign stands in a tree."))
                     nil *tree-readtable*)

(defun know-name (name)
  (unless (eq (find-symbol (symbol-name name) :names) name) (import name :names)))

; Settings of maxima: nothing is printed, roots and logarithms have their principal values.
(setq $nolabels t $display2d nil $ratprint nil $errormsg nil $logexpand nil $lognegint t $domain '$complex $m1pbranch t
      $listarith t $float nil $numer nil $keepfloat nil $solvenullwarn nil $realonly nil $algexact nil
      $programmode t $breakup t $factorflag nil $ratepsilon 1d-15 $intanalysis t $logconcoeffp '$can_be_exponent)
; 25 10^15 ln(2), as decimals make it, is the logarithm of a number that nothing holds.
(defun $can_be_exponent (n) (if (integerp n) (< (abs n) 1000) (maxima-integerp n)))

(defvar *assumptions* nil "In maxima's form.")
(defvar *answered* nil "What is assumed, as the trees that questions are answered by.")
(defvar *has-decimals* nil "Whether a decimal number stood in the input. Where all of them were long ones, the digits of the shortest.")
(defvar *notes* nil "What is worth knowing about the value.")
(defvar *is-generic* nil "Questions are answered as for letters without any special value: positive ones, or those for which this function tells what is negative.")

(defun refuse (tag &rest arguments) (throw 'refused (cons tag arguments)))
(defun note (tag &rest arguments) (pushnew (cons tag arguments) *notes* :test 'equal))
(defun forget-note (tag) (setq *notes* (remove tag *notes* :test 'equal :key 'car)))

; What maxima makes of it, or nil when it fails. Questions and messages go further up.
(defmacro attempt (&body body)
  (let ((result (gensym)))
    `(let ((,result nil))
       (catch 'macsyma-quit (ignore-errors (setq ,result (progn ,@body))))
       ,result)))
; The same where it may refuse to answer.
(defmacro unless-refused (&body body)
  (let ((result (gensym)))
    `(let ((,result (catch 'refused (list 'found (attempt ,@body))))) (and (eq (car ,result) 'found) (cadr ,result)))))
(defun attempted (function &rest arguments) (attempt (apply 'mfuncall function arguments)))

; Some of maxima's searches for formulas never end. Where there is another answer, nil is found after some seconds:
; the kernel interrupts this program each second. Other Lisps than Debian's search on.
(defvar *longest-search* (* 10 internal-time-units-per-second))
(defvar *end-of-search* nil "In time of the processor.")
(defmacro in-time (&body body)
  `(catch 'late
     (let ((*end-of-search* (min (+ (get-internal-run-time) *longest-search*) (or *end-of-search* most-positive-fixnum)))) ,@body)))
(defmacro in-part-of-time (&body body) `(let ((*longest-search* (floor *longest-search* 5))) (in-time ,@body)))
#+gcl (defun si::terminal-interrupt (correctable)
        (declare (ignore correctable))
        (when (and *end-of-search* (> (get-internal-run-time) *end-of-search*)) (throw 'late nil)))

; The table of heads: what stands for them in maxima, where it is a function of its own there, both ways.
(defvar *heads*
  '((|Sin| %sin) (|Cos| %cos) (|Tan| %tan) (|Cot| %cot) (|Sec| %sec) (|Csc| %csc)
    (|ArcSin| %asin) (|ArcCos| %acos) (|ArcCot| %acot) (|ArcSec| %asec) (|ArcCsc| %acsc)
    (|Sinh| %sinh) (|Cosh| %cosh) (|Tanh| %tanh) (|Coth| %coth) (|Sech| %sech) (|Csch| %csch)
    (|ArcSinh| %asinh) (|ArcCosh| %acosh) (|ArcTanh| %atanh) (|ArcCoth| %acoth)
    (|Abs| mabs) (|Sign| %signum) (|Factorial| mfactorial) (|Binomial| %binomial) (|Gamma| %gamma)
    (|Beta| $beta) (|Zeta| %zeta) (|Erf| %erf) (|Erfc| %erfc) (|Erfi| %erfi) (|InverseErf| %inverse_erf)
    (|FresnelS| %fresnel_s) (|FresnelC| %fresnel_c) (|SinIntegral| %expintegral_si) (|CosIntegral| %expintegral_ci)
    (|ExpIntegralEi| %expintegral_ei) (|LogIntegral| %expintegral_li)
    (|BesselJ| %bessel_j) (|BesselY| %bessel_y) (|BesselI| %bessel_i) (|BesselK| %bessel_k)
    (|EllipticK| %elliptic_kc) (|EllipticE| %elliptic_ec) (|EllipticF| %elliptic_f) (|ProductLog| %lambert_w)
    (|Conjugate| $conjugate) (|Min| $min) (|Max| $max) (|Floor| $floor) (|Ceiling| $ceiling) (|Round| %round)
    (|Equal| mequal) (|Unequal| mnotequal) (|Less| mlessp) (|LessEqual| mleqp) (|Greater| mgreaterp)
    (|GreaterEqual| mgeqp) (|And| mand) (|Or| mor) (|Not| mnot) (|List| mlist)
    (|HeavisideTheta| $unit_step) (|UnitStep| $unit_step) (|DiracDelta| $delta) (|Piecewise| piecewise)))
(defvar *constants*
  '((|Pi| $%pi) (|E| $%e) (|I| $%i) (|EulerGamma| $%gamma) (|Infinity| $inf) (|ComplexInfinity| $infinity)
    (|Indeterminate| $und) (|Indeterminate| $ind) (|True| t) (|False| nil)))
(dolist (row *heads*)
  (know-name (car row))
  (setf (get (car row) 'operator) (cadr row) (get (cadr row) 'head) (car row)))
(dolist (row *constants*)
  (know-name (car row))
  (setf (get (car row) 'constant) row)
  (when (cadr row) (setf (get (cadr row) 'head) (car row))))
(mapc 'know-name '(|Plus| |PlusMinus| |Times| |Power| |Sqrt| |Rule| |Derivative| |Real| |Value| |Question| |Message|
                   |Element| |NotElement| |Integers| |Rationals| |Reals| |Complexes| |C|))

; A function of the kernel that takes values and gives one, all in maxima's form. One that takes any number of them
; gets a list: Lisp hands 64 arguments to a function, and no more.
(defmacro define (head arguments &body body)
  (let* ((name (intern (concatenate 'string "answer " (symbol-name head)))) (takes-all (eq (car arguments) '&rest))
         (others (member-if (lambda (a) (member a '(&optional &rest))) arguments))
         (least (length (ldiff arguments others))) (most (and (not (member '&rest others)) (+ least (max 0 (1- (length others)))))))
    `(progn (know-name ',head)
            (defun ,name ,(if takes-all (cdr arguments) arguments) ,@body)
            (setf (get ',head 'command) ',name (get ',head 'takes-all) ,takes-all (get ',head 'counts) '(,least ,most)))))

; Into maxima.

(defun call-of (operator &rest arguments) (simplifya (cons (list operator) arguments) nil))
; The same call, of what the function makes of its parts.
(defun with-parts (function e) (simplifya (cons (list (caar e)) (mapcar function (cdr e))) nil))
; What the rule makes of a part stands in its place. Where it makes nothing, it goes on inside.
(defun by-rule (rule e)
  (cond ((or (atom e) (is-index e)) e) ((funcall rule e)) (t (with-parts (lambda (part) (by-rule rule part)) e))))
; The parts of which this is true, and none within them.
(defun parts-where (test e)
  (cond ((atom e) nil) ((funcall test e) (list e)) (t (mapcan (lambda (part) (parts-where test part)) (cdr e)))))
(defun different-parts (test e) (reverse (remove-duplicates (parts-where test e) :test 'alike1 :from-end t)))
(defun sum-of-all (terms) (simplifya (cons '(mplus) terms) nil))
(defun product-of-all (factors) (simplifya (cons '(mtimes) factors) nil))
(defun plus (&rest terms) (sum-of-all terms))
(defun times (&rest factors) (product-of-all factors))
(defun raised (base exponent) (simplifya (list '(mexpt) base exponent) nil))
(defun difference (a &optional (b nil both)) (if both (plus a (times -1 b)) (times -1 a)))
(defun divided (a b)
  (when (eql b 0) (refuse "division"))
  (times a (raised b -1)))
(defun is-call (expression &rest operators) (and (consp expression) (member (caar expression) operators)))
(defun terms-in (sum) (if (is-call sum 'mplus) (cdr sum) (list sum)))
(defun factors-in (product) (if (is-call product 'mtimes) (cdr product) (list product)))
(defun is-list (expression) (is-call expression 'mlist))
(defun is-power-of-e (e) (and (is-call e 'mexpt) (eq (cadr e) '$%e)))
(defun is-index (e) (and (consp e) (member 'array (car e)) t)) ; li[2] in li[2](x)
(defun make-list-of (items) (cons '(mlist simp) items))
(defun involves (expression variable) (not (freeof variable expression)))

; Letters of its own have names that nobody types, such as |place of it|: beside "unit" for i, that of a user was i, too.
(defun variable-of (name)
  (or (get name 'variable)
      (let ((variable (intern (concatenate 'string "$_" (symbol-name name)) :maxima)))
        (setf (get variable 'head) name (get name 'variable) variable))))

; The name above a column is calculated along with its values, and so is the C[1] of a result. Maxima ends without a
; word where a text is an exponent.
(defun as-letter (tree &optional number)
  (let ((variable (intern (format nil "$~s~@[ ~d~]" tree number) :maxima))) (setf (get variable 'head) tree) variable))

; The derivatives of an unknown function are functions of their own, so that the chain rule holds for them.
(defun function-of (name &optional orders)
  (let* ((is-plain (every (lambda (order) (eql order 0)) orders))
         (text (if is-plain (symbol-name name) (format nil "~a ~{~a~^ ~}" (symbol-name name) orders)))
         (operator (intern (concatenate 'string "$f_" text) :maxima)))
    (setf (get operator 'function-name) name
          (get operator 'orders) (if is-plain nil orders)
          (get operator 'head) (if is-plain name `((|Derivative| ,@orders) ,name)))
    operator))

(defun is-unknown-function (expression) (and (consp expression) (get (caar expression) 'function-name)))

; Tells maxima the derivatives of unknown functions, as many as will be asked for.
(defun prepare-derivatives (expression depth)
  (when (and (consp expression) (> depth 0))
    (let ((operator (caar expression)))
      (when (get operator 'function-name)
        (let* ((parameters (loop for nil in (cdr expression) collect (gensym)))
               (orders (or (get operator 'orders) (mapcar (constantly 0) parameters)))
               (partial (loop for i from 0 below (length parameters)
                              collect (let ((more (copy-list orders)))
                                        (incf (nth i more))
                                        (cons (list (function-of (get operator 'function-name) more)) parameters)))))
          (setf (get operator 'grad) (cons parameters partial))
          (dolist (call partial) (prepare-derivatives call (1- depth))))))
    (dolist (part (cdr expression)) (prepare-derivatives part depth))))

; 0.1 is 1/10, as is all that has up to 15 digits. Of others, such as 0.3333333333333333, it is the shortest fraction within the
; accuracy of the number. Signs wait, since Debian's Lisp fails to take -2^63 from another negative number, and -0.0007 begins with that.
(defun fraction-of (number)
  (if (complexp number) (plus (fraction-of (realpart number)) (times '$%i (fraction-of (imagpart number))))
      (let* ((exact (rational (abs number))) (fraction (if (zerop exact) 0 (or (decimal-fraction exact) (shortest-fraction exact)))))
        (number-of (if (minusp number) (- fraction) fraction)))))
(defun decimal-fraction (exact)
  (let* ((unit (expt 10 (- 14 (floor (log exact 10))))) (near (/ (round (* exact unit)) unit)))
    (and (<= (abs (- near exact)) (/ exact (expt 2 53))) near)))
(defun shortest-fraction (exact)
  (let ((x exact) (limit (* exact (expt 10 -15))) (p0 0) (q0 1) (p1 1) (q1 0))
    (loop
      (let* ((whole (floor x)) (p (+ (* whole p1) p0)) (q (+ (* whole q1) q0)))
        (when (<= (abs (- (/ p q) exact)) limit) (return (/ p q)))
        (setq x (/ 1 (- x whole)) p0 p1 q0 q1 p1 p q1 q)))))
(defun number-of (fraction)
  (if (integerp fraction) fraction (list '(rat simp) (numerator fraction) (denominator fraction))))
(defun fraction-from (number) (if (integerp number) number (/ (cadr number) (caddr number))))
(defun is-rational (expression) (or (integerp expression) (is-call expression 'rat)))
(defun long-decimal (whole power digits)
  (when (> (abs power) 100000) (refuse (if (plusp power) "toolarge" "unsure"))) ; written out, as all numbers are here
  (unless (eq *has-decimals* t) (setq *has-decimals* (min digits (or *has-decimals* digits))))
  (number-of (* whole (expt 10 power))))

(defvar *of-all-digits* '(|Mod| |GCD| |LCM| |PrimeQ| |NextPrime| |Divisors| |FactorInteger| |PowerMod|)) ; 3.^42 has lost its last ones
;; Two names above columns, or measured values with their errors, are never the same: "score" - "score" is no 0.
(defvar *texts* 0)
(defvar *functions* nil) ; that are looked for: C(0) is a value of one, and no constant
(defun is-measured (tree) (and (consp tree) (eq (car tree) '|PlusMinus|)))
(defun evaluate (tree)
  (cond ((integerp tree) tree)
        ((floatp tree) (setq *has-decimals* t) (fraction-of tree))
        ((or (stringp tree) (is-measured tree)) (as-letter tree (incf *texts*)))
        ((is-constant-of-result tree) (as-letter tree))
        ((symbolp tree)
         (let ((constant (get tree 'constant))) (if constant (cadr constant) (variable-of tree))))
        ((consp (car tree)) (evaluate-call-of-call tree))
        ((equal tree '(|Slot| 1)) (refuse "unsure")) ; of a function without a formula, which is to be derived
        ((member (car tree) '(|Function| |Slot|)) (refuse "function" tree))
        ((and (assoc '|Function| (remove-if 'atom (cdr tree))) (not (get (car tree) 'command)) (not (get (car tree) 'operator)))
         (refuse "list" tree)) ; Select[list, # > 2 &]
        ((eq (car tree) '|Real|) (apply 'long-decimal (cdr tree)))
        ((eq (car tree) '|DSolve|)
         (let ((whole (with-variable-of-functions tree)))
           (apply-head (car tree) (let ((*functions* (caddr whole))) (mapcar 'evaluate (cdr whole))))))
        ((member (car tree) '(|Solve| |NSolve|)) (evaluate-equations tree))
        ((and (member (car tree) '(|D| |Integrate| |LaplaceTransform|)) (depends-without-saying tree)) (evaluate (with-letter-of-functions tree)))
        ((and (eq (car tree) '|Integrate|) (is-integral-of-integral tree))
         (evaluate (append (list '|Integrate| (cadadr tree)) (cddr tree) (cddadr tree))))
        ((and (eq (car tree) '|Sum|) (not (equal tree (with-letter-for-0 tree))))
         (value-placed (evaluate (with-letter-for-0 tree)) (variable-of '|zero of it|) 0))
        ((and (eq (car tree) '|D|) (cddr tree))
         (with-integrals (apply-head (car tree) (cons (evaluate-to-derive (cadr tree)) (mapcar 'evaluate (cddr tree))))))
        (t (when (member (car tree) *of-all-digits*)
             (let ((number (find-if 'has-lost-digits (cdr tree)))) (when number (refuse "digits" number))))
           (apply-head (car tree) (parts-in tree 'evaluate)))))
; The sum of q^k begins with 1, also for q = 0.
(defun with-letter-for-0 (tree)
  (cond ((atom tree) tree)
        ((and (eq (car tree) '|Power|) (eql (cadr tree) 0) (not (numberp (caddr tree)))) (list '|Power| '|zero of it| (caddr tree)))
        (t (mapcar 'with-letter-for-0 tree))))
; What is no vector belongs to the next one: r × m v is r × (m v), and x ⋅ A x is x ⋅ (A x).
(defun parts-in (tree evaluate &aux (parts (cdr tree)))
  (loop while parts
        collect (let ((part (pop parts)))
                  (if (and (eq (car tree) '|Times|) (consp part) (member (car part) '(|Dot| |DotOperator| |Multiplication|)))
                      (let* ((vectors (mapcar evaluate (cdr part))) (end (last vectors)))
                        (loop while (and parts (is-vector (vector-of (car vectors))) (not (is-vector (vector-of (car end)))))
                              do (setf (car end) (apply-head '|Times| (list (car end) (funcall evaluate (pop parts))))))
                        (apply-head (car part) vectors))
                      (funcall evaluate part)))))
(defun has-lost-digits (tree) ; 1.5 10^20 has none but zeros behind the 15th
  (and (floatp tree) (> (abs tree) 9007199254740991) (/= 0 (mod (rational tree) (expt 10 (- (floor (log (abs tree) 10)) 14))))))

; The inner one is asked for where the outer one goes: 1/(x + y)^2 has no pole where x and y are positive.
(defun is-integral-of-integral (tree)
  (let ((inner (cadr tree)) (outer (cddr tree)))
    (flet ((is-range (range) (and (consp range) (eq (car range) '|List|) (= (length range) 4))))
      (and (consp inner) (eq (car inner) '|Integrate|) (every #'is-range outer) (every #'is-range (cddr inner))
           (every (lambda (range) (equal outer (subst 0 (cadr range) outer :test 'equal))) (cddr inner))))))

; The derivative of an integral up to x needs no formula for that, which may have none.
(defun evaluate-to-derive (tree)
  (cond ((atom tree) (evaluate tree))
        ((member (car tree) '(|Plus| |Times| |Power|)) (apply-head (car tree) (parts-in tree 'evaluate-to-derive)))
        ((and (eq (car tree) '|Integrate|) (null (cdddr tree)) (consp (caddr tree)) (= (length (caddr tree)) 4))
         (destructuring-bind (f range) (mapcar 'evaluate (cdr tree))
           (if (or (is-list f) (null (variables-in (make-list-of (cddr range))))) (apply-head (car tree) (list f range))
               (simplifya (list* '(%integrate) f (cdr range)) nil))))
        (t (evaluate tree))))
; With those that were left.
(defun with-integrals (e)
  (cond ((is-call e '%integrate) (apply 'definite-integral (cdr e)))
        ((has-noun e '%integrate) (with-parts 'with-integrals e))
        (t e)))

; y'' alone is a call without anything given, or the derivative of the formula y by its only letter.
(defun evaluate-call-of-call (tree)
  (let* ((is-alone (eq (caar tree) '|Derivative|)) (head (if is-alone tree (car tree)))
         (function (cadr head)) (given (if is-alone nil (mapcar 'evaluate (cdr tree)))))
    (unless (and (consp (car head)) (eq (caar head) '|Derivative|)) (refuse (if (eq (car head) '|List|) "part" "unknown") head))
    (cond ((and (symbolp function) (not (get function 'command)) (not (get function 'operator)))
           (simplifya (cons (list (function-of function (cdar head))) given) nil))
          ((and is-alone (consp function))
           (evaluate (list '|D| function (list '|List| (from-maxima (only-letter (evaluate function))) (cadar head)))))
          ((and (cdar head) (null (cddar head)) given (null (cdr given)))
           (let ((place '|place of it|))
             (with-signs-at place (car given)
               (lambda ()
                 (with-integrals
                   (derivative-at (settled (evaluate-to-derive (called-with place function))) (variable-of place) (cadar head) (car given)))))))
          (t (refuse "unknown" head)))))
(mapc 'know-name '(|Function| |Slot|))
(defun called-with (letter function)
  (cond ((symbolp function) (list function letter))
        ((and (eq (car function) '|Function|) (null (cddr function))) (subst letter '(|Slot| 1) (cadr function) :test 'equal))
        ((eq (car function) '|Function|)
         (subst letter (if (consp (cadr function)) (cadadr function) (cadr function)) (caddr function)))
        (t (subst letter (from-maxima (only-letter (evaluate function))) function :test 'equal))))

; Functions of a number or a formula work on the entries of lists.
(defvar *of-entries* '(%sin %cos %tan %cot %sec %csc %asin %acos %atan %sinh %cosh %tanh %log mabs mfactorial $floor
                       $ceiling %round %gamma %erf |Sqrt| |Limit| |Series| |Normal| |InverseLaplaceTransform| |Numerator|
                       |Denominator| |Exponent| |CoefficientList| |PolynomialQuotient| |PolynomialRemainder| |Factor| |PrimeQ|
                       |NextPrime| |Prime| |Divisors| |FactorInteger| |Fibonacci|))
; Those of several numbers take lists entry by entry, as a sum does.
(defvar *of-several* '(|ArcTan2| |Binomial| |Mod|))
(defun entry-by-entry (head arguments &aux (lists (remove-if-not 'is-list arguments)))
  (need-one-length lists)
  (make-list-of
    (apply 'mapcar (lambda (&rest entries) (apply-head head entries))
           (mapcar (lambda (given) (if (is-list given) (cdr given) (make-list (length (cdar lists)) :initial-element given))) arguments))))

; Why maxima has given up: nearly always a division by zero.
(defun refuse-failure (head)
  (let ((text (if (and (consp $error) (stringp (cadr $error))) (cadr $error) "")))
    (cond ((or (search "number of arg" text) (search "expected" text)) (refuse "arguments" head))
          ((some (lambda (words) (search words text)) '("ivision by" "undefined" "domain of" "log(0)" "encountered")) (refuse "division"))
          (t (refuse "unsure")))))

; What a result only shows, such as 2^3 3^2 5, also in lists, is a plain value for all that is done with it.
(defun settled (value)
  (cond ((is-list value) (make-list-of (mapcar 'settled (cdr value))))
        ((is-call value 'factored) (product-of-all (cdr value)))
        ((is-call value 'written) (sum-of-all (cdr value)))
        (t value)))

; What maxima has been answered meanwhile doesn't hold any more behind it.
(defun apply-head (head arguments)
  (let ((result (catch 'macsyma-quit (unwind-protect (list 'done (applied head (if (eq head '|List|) arguments (mapcar 'settled arguments)))) (clearsign)))))
    (if (and (consp result) (eq (car result) 'done)) (cadr result) (refuse-failure head))))

(defun applied (head arguments)
  (let ((command (get head 'command)) (operator (get head 'operator)))
    (cond ((and (is-list (car arguments)) (or (member operator *of-entries*) (member head *of-entries*)))
           (make-list-of (mapcar (lambda (entry) (apply-head head (cons entry (cdr arguments)))) (cdar arguments))))
          ((and (cdr arguments) (member head *of-several*) (some 'is-list arguments)) (entry-by-entry head arguments))
          (command (apply-command head command arguments))
          ((eq operator 'mlist) (make-list-of arguments))
          (operator (checked (simplifya (cons (list operator) arguments) nil)))
          (t (simplifya (cons (list (function-of head)) arguments) nil)))))

(defun apply-command (head command arguments)
  (let ((result 'none) (count (length arguments)) (counts (get head 'counts)))
    (when (or (< count (car counts)) (and (cadr counts) (> count (cadr counts)))) (refuse "arguments" head))
    (handler-case (setq result (if (get head 'takes-all) (funcall command arguments) (apply command arguments)))
      (error (condition) (setq result (list 'failed (princ-to-string condition)))))
    (when (and (consp result) (eq (car result) 'failed)) (refuse "failed" head (cadr result)))
    result))

(defun checked (value)
  (if (and (consp value) (member (caar value) '(%tan %sec %csc %cot)) (not (has-variables value)) (null (number-at value)))
      (refuse "division")
      value))

; Questions of maxima. What is known answers them; otherwise whoever has asked is asked.

; In "Is n an integer?" the last word is a symbol.
(defun question-text (question)
  (with-output-to-string (text)
    (dolist (part (cdr question)) (when (or (stringp part) (eq part 'integer)) (princ (string-downcase part) text)))))

(defun retrieve (question flag)
  (declare (ignore flag))
  (let* ((text (question-text question)) (others (remove-if 'stringp (cdr question))) (subject (car others)))
    (cond ((search "positive, negative or zero" text) (answer-of subject '(($positive mgreaterp) ($negative mlessp) ($zero mequal))))
          ((search "positive or negative" text) (answer-of subject '(($positive mgreaterp) ($negative mlessp))))
          ((search "zero or nonzero" text) (answer-of subject '(($nonzero mnotequal) ($zero mequal))))
          ((search "positive or zero" text) (answer-of subject '(($positive mgreaterp) ($zero mequal))))
          ((and *is-generic* (search "negative or zero" text)) '$negative)
          ((search "equal to" text) (answer-of (difference (car others) (cadr others)) '(($no mnotequal) ($yes mequal))))
          ((search "integer" text) (answer-of subject '(($no |NotElement|) ($yes |Element|))))
          (t (refuse "unsure")))))

(defun assumption-tree (subject relation)
  (if (member relation '(|Element| |NotElement|))
      (list relation (from-maxima subject) '|Integers|)
      (list (get relation 'head) (from-maxima subject) 0)))

; Factors with a lasting sign need no question: of b (1 + a^2) that of b is left.
(defun with-open-signs (e) (product-of-all (mapcar (lambda (factor) (or (lasting-sign factor) factor)) (factors-in e))))
; The first of the answers is the one for letters without a special value, and the second that for the other sign.
(defun answer-of (subject answers)
  (let* ((subject (if (assoc '$positive answers) (with-open-signs subject) subject))
         (known (assoc (case subject (1 '$positive) (-1 '$negative) (0 '$zero)) answers))
         (trees (and (or (not *is-generic*) (can-be-shown subject)) ; s - 1 where maxima transforms e^t by a letter s of its own
                     (mapcar (lambda (answer) (assumption-tree subject (cadr answer))) answers))))
    (when known (return-from answer-of (car known)))
    (when (realp subject) (refuse "unsure")) ; maxima asks whether a is positive or zero where a <= 0
    (loop for answer in answers for tree in trees
          do (when (member tree *answered* :test 'equal) (return-from answer-of (car answer))))
    (if (or *is-generic* (some (lambda (letter) (get letter 'stands-for-part)) (variables-in subject))) ; which nobody knows
        (car (if (and (assoc '$negative answers) (functionp *is-generic*) (funcall *is-generic* subject)) (cadr answers) (car answers)))
        (let ((letter (and (has-noun subject '%atan2 '$atan2) (find-if 'has-open-sign (variables-in subject)))))
          (throw 'asked (cons '|Question| (if letter (mapcar (lambda (answer) (assumption-tree letter (cadr answer))) answers) trees)))))))
; In place of a letter's angle, which is 0 or π, people are asked for its sign.
(defun has-open-sign (letter) (not (member (attempted '$sign letter) '($pos $neg $zero))))

; For a value that holds where all letters are positive: people are asked for the sign of one with which it fails where that
; is negative. Nil where there is none.
(defun ask-for-signs (e x holds)
  (flet ((fails-below-0 (letter)
           (let ((*assumptions* (cons (call-of 'mlessp letter 0) *assumptions*))) (not (funcall holds)))))
    (let ((letter (and (not *is-generic*) (funcall holds)
                       (find-if (lambda (v) (and (has-open-sign v) (fails-below-0 v))) (remove x (variables-in e))))))
      (and letter (answer-of letter '(($positive mgreaterp) ($negative mlessp)))))))

; Letters are real numbers, and whole ones where that is said.
(defun in-domain (relation x domain)
  (case (and (symbolp domain) (get domain 'head))
    (|Complexes| (refuse "complex-letter"))
    ((|Integers| |Rationals| |Reals|) (list (list (function-of relation) 'simp) x domain))
    (t (refuse "unknown" (from-maxima domain)))))
(define |Element| (x domain) (in-domain '|Element| x domain))
(define |NotElement| (x domain) (in-domain '|NotElement| x domain))
(defun be-whole (letter) (attempted '$declare letter '$integer))
(defun suppose (tree)
  (when (eq tree '|True|) (return-from suppose))
  (unless (and (consp tree) (member (car tree) '(|And| |Or| |Not| |List| |Element| |NotElement| |Equal| |Unequal| |Less| |LessEqual|
                                                 |Greater| |GreaterEqual|)))
    (refuse "condition" tree)) ; n in Integers is a product
  (push tree *answered*)
  (case (car tree)
    ((|And| |List|) (mapc 'suppose (cdr tree)))
    (|Element| (when (eq (caddr tree) '|Integers|) (be-whole (evaluate (cadr tree)))))
    (|NotElement|)
    (t (if (cdddr tree)
           (loop for (a b) on (cdr tree) while b do (suppose (list (car tree) a b)))
           (let ((fact (evaluate tree)))
             (push fact *assumptions*)
             (attempted '$assume (if (is-call fact 'mequal) (cons '($equal) (cdr fact)) fact)))))))

; Parts of maxima that take a second to load, when they are needed.
(defvar *later* '("to_poly_solve" "simplify_sum" "orthopoly" "linearalgebra" "matrixexp" "grobner"))
(defun need (package)
  (when (member package *later* :test 'equal)
    (setq *later* (remove package *later* :test 'equal))
    (let ((settings (list $domain $m1pbranch $logexpand)))
      (attempted '$load package)
      (setq $domain (first settings) $m1pbranch (second settings) $logexpand (third settings)))))

; All of the engine stands beside this file.
(defvar *parts* '("repairs" "writing" "points" "rearranging" "equations" "real-solutions" "systems" "inequalities" "derivatives" "pieces" "integrals" "quadrature"
                  "limits" "sums" "extremes" "transforms" "differential" "lists" "fits"))
(dolist (part *parts*)
  (load (merge-pathnames (concatenate 'string part ".lisp") *load-pathname*)))

; Serving.

; Of decimals, too, these have no point.
(defvar *counts* '(|Ceiling| |Exponent| |Floor| |MatrixRank| |Quotient| |Round|))
; Maxima compares each letter of a polynomial with all that it had before: varlist and genvar.
(defun answer (tree assumptions)
  (let ((*assumptions* nil) (*answered* nil) (*has-decimals* nil) (*notes* nil) (*digits* nil) (*is-generic* nil) (*rises* nil) (*antiderivatives* nil)
        (varlist nil) (genvar nil) (*standard-output* (make-broadcast-stream)))
    (catch 'asked
      (let ((reason
              (catch 'refused
                (mapc 'suppose assumptions)
                (setq *has-decimals* nil *places* 0 *texts* 0 $%rnum 0 *last-constant* (last-constant tree))
                (number-letters tree)
                (let ((value (evaluate tree)))
                  (when (integerp *has-decimals*) (setq *digits* *has-decimals*))
                  (setq value (cond ((and (consp tree) (member (car tree) *counts*) (every 'integerp (if (is-list value) (cdr value) (list value)))) value)
                                    (*has-decimals* (to-decimals (settled value)))
                                    (t (tidy-numbers value))))
                  (note-constants value)
                  (return-from answer (list* '|Value| (with-gaps (from-maxima value)) (mapcar (lambda (note) (cons '|Message| note)) (reverse *notes*))))))))
        (list* '|Message| reason)))))

(defun write-tree (tree stream) (let ((*package* (find-package :names))) (prin1 tree stream)))

; The kernel has descriptors of its own for this, which all that reads and prints leaves alone.
(defun serve ()
  (let ((in (or (ignore-errors (open "/dev/fd/3")) *standard-input*))
        (out (or (ignore-errors (open "/dev/fd/4" :direction :output :if-exists :append)) *standard-output*))
        (*read-default-float-format* 'double-float) (*print-pretty* nil) (*print-length* nil) (*print-level* nil))
    (loop
      (let* ((request (let ((*package* (find-package :names)) (*readtable* *tree-readtable*))
                        (read in nil 'end)))
             (result nil))
        (when (eq request 'end) (return))
        (attempted '$supcontext (gensym)) ; under a name that comes back maxima would go on with old facts about sums
        (setq result (catch 'macsyma-quit
                       (handler-case (answer (car request) (cadr request))
                         (error (condition) (list '|Message| "failed" (princ-to-string condition))))))
        (loop repeat 100 until (eq $context '$initial) do (attempted '$killcontext $context)) ; some of its packages leave theirs
        (forget-places (car request))
        (write-tree (if (consp result) result (cons '|Message| (catch 'refused (refuse-failure nil)))) out)
        (terpri out)
        (finish-output out)))))

; A program that begins to serve at once, compiled, with all that is needed later. Other Lisps than Debian's go without.
(defun save-program (file)
  (declare (ignorable file))
  #+gcl (progn (mapc 'need *later*)
               (dolist (part (cons "engine" *parts*)) (load (compile-file (concatenate 'string part ".lisp"))))
               (setq si::*top-level-hook* (lambda () (setq *package* (find-package :maxima)) (serve) (si::bye)))
               (si::save-system file)))
